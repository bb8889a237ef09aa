// The weights of the fixed filters, each set once for all sample types. tap(k) loads the k-th block of a window, from
// the left or from the top, so what has no weight is not read. The grouping of every formula is part of its result for
// floats; integers are exact in any order.
#pragma once

#ifndef CPU_LEVEL
#error "filters/fixed/taps.h belongs in *.kernels.cpp files"
#endif

#include "filters/fixed/blocks.h"

namespace vorlinde::LEVEL::fixed {

struct ThreeTaps {
  static constexpr int kTaps = 3;
};
struct FiveTaps {
  static constexpr int kTaps = 5;
};

// The factors of separable filters, for rows and columns alike.

struct Sum111 : ThreeTaps {
  static auto Of(auto tap) { return (tap(0) + tap(1)) + tap(2); }
};

struct Sum121 : ThreeTaps {
  static auto Of(auto tap) { return (tap(0) + Twice(tap(1))) + tap(2); }
};

struct Scharr : ThreeTaps {
  static auto Of(auto tap) { return Times<3>(tap(0) + tap(2)) + Times<10>(tap(1)); }
};

struct Diff : ThreeTaps {
  static auto Of(auto tap) { return LimitedDifference(tap(0), tap(2)); }
};

struct DiffNeg : ThreeTaps {
  static auto Of(auto tap) { return LimitedDifference(tap(2), tap(0)); }
};

struct SecondDiff : ThreeTaps {
  static auto Of(auto tap) { return (tap(0) + tap(2)) - Twice(tap(1)); }
};

struct Sum11111 : FiveTaps {
  static auto Of(auto tap) { return (((tap(0) + tap(1)) + tap(2)) + tap(3)) + tap(4); }
};

// Moves a Sum11111 on by one place.
struct Sum11111Update {
  static constexpr int kTaps = 6;
  static auto Of(auto tap, auto sum) { return (sum - tap(0)) + tap(5); }
};

struct Sum14641 : FiveTaps {
  static auto Of(auto tap) { return (Times<6>(tap(2)) + Times<4>(tap(1) + tap(3))) + (tap(0) + tap(4)); }
};

struct Diff5 : FiveTaps {
  static auto Of(auto tap) { return Twice(tap(1) - tap(3)) + (tap(0) - tap(4)); }
};

struct Diff5Neg : FiveTaps {
  static auto Of(auto tap) { return Twice(tap(3) - tap(1)) + (tap(4) - tap(0)); }
};

struct SecondDiff5 : FiveTaps {
  static auto Of(auto tap) { return (tap(0) + tap(4)) - Twice(tap(2)); }
};

// Filters that finish a row of their Column sums; centre() loads the source samples in the middle of the windows. kGain
// is what they make of a flat image of ones.

struct HighPass3x3 : ThreeTaps {
  using Column = Sum111;
  static constexpr int kGain = 0;
  static auto Of(auto tap, auto centre) { return ((Times<9>(centre()) - tap(0)) - tap(1)) - tap(2); }
};

struct Sharpen3x3 : ThreeTaps {
  using Column = Sum111;
  static constexpr int kGain = 1;
  static auto Of(auto tap, auto centre) { return Divided<8>(((Times<17>(centre()) - tap(0)) - tap(1)) - tap(2)); }
};

struct Gauss3x3 : ThreeTaps {
  using Column = Sum121;
  static constexpr int kGain = 1;
  static auto Of(auto tap, auto) { return Divided<16>(Sum121::Of(tap)); }
};

struct Box3x3 : ThreeTaps {
  using Column = Sum111;
  static constexpr int kGain = 1;
  static auto Of(auto tap, auto) { return Divided<9>(Sum111::Of(tap)); }
};

inline auto SumOfFiveColumns(auto tap) { return ((tap(0) + tap(4)) + (tap(1) + tap(2))) + tap(3); }

struct HighPass5x5 : FiveTaps {
  using Column = Sum11111;
  static constexpr int kGain = 0;
  static auto Of(auto tap, auto centre) { return Times<25>(centre()) - SumOfFiveColumns(tap); }
};

struct Box5x5 : FiveTaps {
  using Column = Sum11111;
  static constexpr int kGain = 1;
  static auto Of(auto tap, auto) { return Divided<25>(SumOfFiveColumns(tap)); }
};

// Filters that are symmetric but not separable. Their weights have three different rows, the profiles, which are
// functions of the sum of the outer two taps, the sum of the inner two, and the centre. Of() finishes a column of five.

template <Block B>
struct Profiles {
  B outer, inner, middle;
};

struct Laplace5x5 : Sum11111 {
  template <Block B>
  static Profiles<B> ProfilesOf(B outer, B inner, B centre) {
    const B minusOuter = B{} - outer, inner3 = Times<3>(inner), centre6 = Twice(Times<3>(centre));
    return {(minusOuter - inner3) - Times<4>(centre), Times<3>(minusOuter) + centre6,
            (Times<4>(minusOuter) + Twice(inner3)) + (Twice(centre6) + Times<8>(centre))};
  }
};

// The profiles of U8 samples reach 65025: they are unsigned.
struct Gauss5x5 : FiveTaps {
  template <Block B>
  static Profiles<B> ProfilesOf(B outer, B inner, B centre) {
    return {(Times<7>(inner) + Twice(outer)) + Times<12>(centre),
            (Times<31>(inner) + Times<7>(outer)) + Times<52>(centre),
            (Times<52>(inner) + Times<12>(outer)) + Times<127>(centre)};
  }
  static auto Of(auto tap) {
    if constexpr (std::is_same_v<decltype(tap(0)), Block16>) {
      return SumOver571(tap(0), tap(1), tap(2), tap(3), tap(4));
    } else {
      return Divided<571>(Sum11111::Of(tap));
    }
  }
};

}  // namespace vorlinde::LEVEL::fixed
