#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "Base/JSON/Record.h"

/// Messages that open, close and measure a device's session, and the quality of its picture.
namespace PlimProtocol {

/// A device introduces itself.
struct Hello {
  static constexpr int64_t generation = 1;  ///< of the protocol that is spoken here

  std::optional<std::string> app;
  std::optional<std::string> build;
  std::optional<int64_t> protocol;
  std::optional<std::string> device;
  std::optional<std::string> language;
  std::optional<bool> cardsOnly;  ///< it wants no picture of the screen

  bool spokenHere() const { return protocol.value_or(generation) == generation; }
  bool operator==(const Hello&) const = default;
};
BASE_JSON(Hello);

/// The last message of a side that closes the link.
struct Goodbye {
  // Reasons; others may come.
  static constexpr const char* replaced = "replaced";
  static constexpr const char* quit = "quit";
  static constexpr const char* lost = "lost";
  static constexpr const char* unsupported = "unsupported";
  static constexpr const char* notPaired = "notPaired";

  std::string reason;
  std::optional<std::string> message;  ///< for the person
  std::optional<bool> reconnect;       ///< the other side may connect again
  bool operator==(const Goodbye&) const = default;
};
BASE_JSON(Goodbye);

/// How the picture fares on the device.
struct ClientStats {
  std::optional<int64_t> fps;
  std::optional<double> latencyMs;
  std::optional<double> rttMs;
  std::optional<int64_t> lost;  ///< frames
  std::optional<std::string> screen;
  std::optional<std::string> route;
  bool operator==(const ClientStats&) const = default;
};
BASE_JSON(ClientStats);

enum class StreamQuality { fast, balanced, sharp };
constexpr auto textsOf(StreamQuality) {
  return Base::texts<StreamQuality>(
      {{StreamQuality::fast, "fast"}, {StreamQuality::balanced, "balanced"}, {StreamQuality::sharp, "sharp"}});
}

struct HostSettings {
  StreamQuality quality = StreamQuality::balanced;
  std::optional<int64_t> kbps;
  std::optional<int64_t> fps;
  bool operator==(const HostSettings&) const = default;
};
BASE_JSON(HostSettings);

}  // namespace PlimProtocol
