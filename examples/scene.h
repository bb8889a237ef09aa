// What the examples paint, so that they need no file to read.
#pragma once

#include <algorithm>
#include <cmath>

inline constexpr int kWidth = 960, kHeight = 540, kShore = 360;

// A number that moves from 0 to 1 between `from` and `to`.
inline double Rise(double from, double to, double x) { return std::clamp((x - from) / (to - from), 0.0, 1.0); }

// Hills before an evening sky, and dark water below, in B, G, R, A from 0 to 1.
inline double Landscape(int x, int y, int channel) {
  constexpr double kTop[] = {0.45, 0.20, 0.15, 1}, kHorizon[] = {0.35, 0.62, 1.0, 1}, kSun[] = {0.75, 0.95, 1.0, 1},
                   kFar[] = {0.45, 0.32, 0.40, 1}, kNear[] = {0.16, 0.14, 0.10, 1}, kWater[] = {0.25, 0.15, 0.10, 1};
  if (y >= kShore) return kWater[channel];
  double color = std::lerp(kTop[channel], kHorizon[channel], Rise(0, kShore, y));
  color = std::lerp(kSun[channel], color, Rise(54, 56, std::hypot(x - 660, y - 190)));
  const double far = 270 + 30 * std::sin(x / 90.0) + 9 * std::sin(x / 31.0);
  color = std::lerp(color, kFar[channel], Rise(far - 1, far + 1, y));
  const double near = 325 + 40 * std::sin(x / 170.0 + 2) + 4 * std::sin(x / 23.0);
  return std::lerp(color, kNear[channel], Rise(near - 1, near + 1, y));
}
