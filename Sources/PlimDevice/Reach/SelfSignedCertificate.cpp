#include "PlimDevice/Reach/SelfSignedCertificate.h"

#include <fmt/format.h>

#include <chrono>
#include <cmath>

namespace PlimProtocol::SelfSignedCertificate {
namespace {

using namespace std::string_view_literals;

constexpr std::string_view ecdsaWithSHA256 = "\x30\x0A\x06\x08\x2A\x86\x48\xCE\x3D\x04\x03\x02"sv;
constexpr std::string_view ecPublicKey = "\x06\x07\x2A\x86\x48\xCE\x3D\x02\x01"sv;
constexpr std::string_view prime256v1 = "\x06\x08\x2A\x86\x48\xCE\x3D\x03\x01\x07"sv;
constexpr std::string_view commonNameOID = "\x06\x03\x55\x04\x03"sv;
constexpr std::string_view version3 = "\xA0\x03\x02\x01\x02"sv;

enum Tag : unsigned char {
  integerTag = 0x02,
  bitStringTag = 0x03,
  utf8Tag = 0x0C,
  utcTimeTag = 0x17,
  generalizedTimeTag = 0x18,
  sequence = 0x30,
  set = 0x31
};

std::string joined(std::initializer_list<std::string_view> parts) {
  std::string all;
  for (std::string_view each : parts) all += each;
  return all;
}

}  // namespace

std::string length(size_t count) {
  if (count < 128) return std::string(1, static_cast<char>(count));
  std::string bytes;
  for (; count > 0; count >>= 8) bytes.insert(bytes.begin(), static_cast<char>(count));
  return static_cast<char>(0x80 + bytes.size()) + bytes;
}

std::string tlv(unsigned char tag, std::string_view content) {
  return static_cast<char>(tag) + length(content.size()) + std::string(content);
}

std::string integer(std::string_view bytes) {
  while (bytes.starts_with('\0')) bytes.remove_prefix(1);
  const bool needsZero = bytes.empty() || static_cast<unsigned char>(bytes[0]) >= 0x80;
  return tlv(integerTag, std::string(needsZero, '\0').append(bytes));
}

std::string bitString(std::string_view bytes) { return tlv(bitStringTag, std::string(1, '\0').append(bytes)); }

std::string name(std::string_view commonName) {
  return tlv(sequence, tlv(set, tlv(sequence, std::string(commonNameOID) + tlv(utf8Tag, commonName))));
}

std::string time(Base::Date date) {
  using namespace std::chrono;
  const sys_seconds moment(seconds(static_cast<int64_t>(std::floor(date.since1970))));
  const sys_days day = floor<days>(moment);
  const year_month_day calendar(day);
  const hh_mm_ss clock(moment - day);
  const int year = int(calendar.year());
  const std::string rest =
      fmt::format("{:02}{:02}{:02}{:02}{:02}Z", unsigned(calendar.month()), unsigned(calendar.day()),
                  clock.hours().count(), clock.minutes().count(), clock.seconds().count());
  if (year >= 2050) return tlv(generalizedTimeTag, fmt::format("{:04}", year) + rest);
  return tlv(utcTimeTag, fmt::format("{:02}", year % 100) + rest);
}

std::string der(const Content& content, const std::function<std::string(std::string_view)>& sign) {
  const std::string owner = name(content.commonName);
  const std::string key =
      tlv(sequence, tlv(sequence, joined({ecPublicKey, prime256v1})) + bitString(content.publicKey));
  const std::string toSign =
      tlv(sequence, joined({version3, integer(content.serial), ecdsaWithSHA256, owner,
                            tlv(sequence, time(content.validFrom) + time(content.until)), owner, key}));
  return tlv(sequence, joined({toSign, ecdsaWithSHA256, bitString(sign(toSign))}));
}

}  // namespace PlimProtocol::SelfSignedCertificate
