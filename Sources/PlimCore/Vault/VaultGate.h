#pragma once

#include <functional>
#include <optional>

#include "Base/Threads/Monitor.h"
#include "Base/Time/Clock.h"
#include "PlimCore/Secrets/SecretErrors.h"

namespace PlimCore {

/// Until when the vault is open; locked when missing.
struct VaultLock {
  std::optional<double> openUntil;

  bool isOpen(double at) const { return openUntil && *openUntil > at; }
  void open(double at, double idle) { openUntil = at + idle; }
  /// A use: it prolongs the open time, or finds that it ran out.
  void used(double at, double idle);
  void lock() { openUntil.reset(); }

  bool operator==(const VaultLock&) const = default;
};

/// The vault's lock. Values are put in for agents only while it is open; each use keeps it open for `idle` seconds
/// more. Any thread may call.
class VaultGate {
 public:
  using Listener = std::function<void(bool open)>;

  /// Begins locked. A gate that is not `on` lets everything pass. The clock counts on while the machine sleeps and is
  /// not the one that the person sets: set back, it would keep the vault open.
  VaultGate(bool on, double idle, const Base::Clock& clock);

  /// Tells nobody, even when the open time has just run out.
  bool isOpen() const;
  bool isOn() const;
  void open();
  void close();
  /// One use of a value. Throws VaultLocked when the vault is locked.
  void pass(const SecretRef& ref);
  /// The person's setting. Switching it on or off locks.
  void set(bool on, double idle);
  /// Called, with no lock held, each time the vault opens or locks. That its time ran out is told by the next call of
  /// `open`, `close` or `pass`.
  void onChange(Listener listener);

 private:
  void tell(bool open);

  const Base::Clock& clock_;
  mutable Base::Monitor monitor_;
  VaultLock state_ GUARDED_BY(monitor_);
  bool on_ GUARDED_BY(monitor_);
  double idle_ GUARDED_BY(monitor_);
  Listener changed_ GUARDED_BY(monitor_);
};

}  // namespace PlimCore
