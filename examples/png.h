// Writes a picture as a PNG file that any viewer opens. The data is not compressed.
#pragma once

#include <cstdint>
#include <cstdio>
#include <string>
#include <string_view>

// Builds the whole PNG in memory, then writes it at once. WritePng puts a filter byte before each
// row, wraps the rows in stored deflate blocks, and has PngChunk frame each part. Numbers go high
// byte first, except the block lengths.
inline std::string BigEndian(uint32_t value) {
  return {char(value >> 24), char(value >> 16), char(value >> 8), char(value)};
}

// The CRC covers the four type bytes but the length does not, so "IEND" alone has length 0.
inline std::string PngChunk(const std::string& typeAndData) {
  uint32_t crc = ~0u;
  for (const unsigned char byte : typeAndData) {
    crc ^= byte;
    for (int bit = 0; bit < 8; ++bit) crc = crc >> 1 ^ (crc & 1 ? 0xEDB88320 : 0);
  }
  return BigEndian(uint32_t(typeAndData.size() - 4)) + typeAndData + BigEndian(~crc);
}

// `pixels` holds R, G, B, A bytes, row after row.
inline bool WritePng(const std::string& path, const uint8_t* pixels, int width, int height) {
  std::string rows;
  for (int y = 0; y < height; ++y) {
    rows += '\0';  // no filter
    rows.append(reinterpret_cast<const char*>(pixels) + size_t{4} * width * y, size_t{4} * width);
  }

  std::string data = "IDAT\x78\x01";
  // A stored block's length has 16 bits: 480 by 270 pixels give 518670 bytes, seven full blocks
  // and one of 59925.
  for (size_t start = 0; start < rows.size(); start += 0xFFFF) {
    const std::string_view block = std::string_view(rows).substr(start, 0xFFFF);
    const auto length = uint16_t(block.size());
    data += char(start + length == rows.size());  // the last one
    data += {char(length), char(length >> 8), char(~length), char(~length >> 8)};
    data += block;
  }
  // Adler-32 covers the rows without the block headers.
  uint32_t a = 1, b = 0;
  for (const unsigned char byte : rows) {
    a = (a + byte) % 65521;
    b = (b + a) % 65521;
  }
  data += BigEndian(b << 16 | a);

  constexpr char kEightBitRgba[] = {8, 6, 0, 0, 0};
  const std::string header = "IHDR" + BigEndian(width) + BigEndian(height) + std::string(kEightBitRgba, 5);
  const std::string png = "\x89PNG\r\n\x1A\n" + PngChunk(header) + PngChunk(data) + PngChunk("IEND");
  std::FILE* file = std::fopen(path.c_str(), "wb");
  if (file == nullptr) return false;
  const bool written = std::fwrite(png.data(), 1, png.size(), file) == png.size();
  // Closing comes first, so a short write still releases the file, and a failed flush counts.
  return std::fclose(file) == 0 && written;
}
