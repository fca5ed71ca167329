#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "Base/JSON/Record.h"
#include "Base/Time/Date.h"

namespace PlimCore {

struct CorePolicy;

/// The phones and tablets that are paired with this machine, and the offer to pair another one. It reads and writes no
/// files.
class DeviceRoster {
 public:
  struct Device {
    std::string key;  ///< the fingerprint by which the device is known
    std::string name;
    Base::Date pairedAt;
    std::optional<Base::Date> lastSeen;  ///< missing until it has connected since
    bool operator==(const Device&) const = default;
  };
  /// A code that this machine shows for a device to read.
  struct Offer {
    std::string code;
    Base::Date until;
    bool operator==(const Offer&) const = default;
  };

  /// How a device has reached this machine.
  enum class Path { home, away };
  enum class Admission { allow, pairOnly, refuse };
  enum class Pairing {
    badName,  ///< `unusableName` tells why
    paired,
    wrongCode,
    expired,
    noKey
  };

  /// The settings outlive the roster.
  DeviceRoster(std::vector<Device> devices, const CorePolicy& policy) : devices_(std::move(devices)), policy_(policy) {}

  /// In the order in which they were first paired.
  const std::vector<Device>& devices() const { return devices_; }
  const std::optional<Offer>& offer() const { return offer_; }

  bool isPaired(std::string_view key) const;
  Admission admit(const std::optional<std::string>& key, Path path) const;

  /// Opens an offer with that code, in place of any other.
  const Offer& showQR(std::string code, Base::Date now);
  /// Takes over an offer that was opened elsewhere, or its end.
  void shown(std::optional<Offer> offer) { offer_ = std::move(offer); }

  /// Why a device cannot have that name; missing when it can.
  std::optional<std::string> unusableName(std::string_view name) const;
  /// Whether the device has read the code that is offered.
  static Pairing judge(const std::optional<Offer>& offer, const std::optional<std::string>& key, std::string_view code,
                       Base::Date now);
  /// An offer serves one device. A wrong code leaves it open, or strangers could keep everybody from pairing; at 16
  /// random bytes nobody guesses it.
  Pairing pair(const std::optional<std::string>& key, const std::string& name, std::string_view code, Base::Date now);

  /// False when no device has that key.
  bool forget(std::string_view key);
  void reload(std::vector<Device> devices) { devices_ = std::move(devices); }
  void seen(std::string_view key, Base::Date at);

  /// The devices that the person means: those of that name, else those whose key begins with the text.
  std::vector<Device> matching(std::string_view text) const;

 private:
  Device* find(std::string_view key);

  std::vector<Device> devices_;
  std::optional<Offer> offer_;
  const CorePolicy& policy_;
};
BASE_JSON(DeviceRoster::Device);
BASE_JSON(DeviceRoster::Offer);

}  // namespace PlimCore
