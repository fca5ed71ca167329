#include "PlimCore/Vault/VaultGate.h"

namespace PlimCore {

void VaultLock::used(double at, double idle) {
  if (isOpen(at)) {
    open(at, idle);
  } else {
    lock();
  }
}

VaultGate::VaultGate(bool on, double idle, const Base::Clock& clock) : clock_(clock), on_(on), idle_(idle) {}

bool VaultGate::isOpen() const {
  Base::Monitor::Hold hold(monitor_);
  return !on_ || state_.isOpen(clock_.now());
}

bool VaultGate::isOn() const {
  Base::Monitor::Hold hold(monitor_);
  return on_;
}

void VaultGate::open() {
  bool ranOut;
  {
    Base::Monitor::Hold hold(monitor_);
    const double now = clock_.now();
    ranOut = on_ && state_.openUntil && !state_.isOpen(now);
    state_.open(now, idle_);
  }
  if (ranOut) tell(false);  // nobody has heard of it yet
  tell(true);
}

void VaultGate::close() {
  bool wasOpen;
  {
    Base::Monitor::Hold hold(monitor_);
    wasOpen = on_ && state_.openUntil;
    state_.lock();
  }
  if (wasOpen) tell(false);
}

void VaultGate::pass(const SecretRef& ref) {
  bool ranOut;
  {
    Base::Monitor::Hold hold(monitor_);
    if (!on_) return;
    ranOut = state_.openUntil.has_value();
    state_.used(clock_.now(), idle_);
    if (state_.openUntil) return;
  }
  if (ranOut) tell(false);
  throw VaultLocked(ref);
}

void VaultGate::set(bool on, double idle) {
  {
    Base::Monitor::Hold hold(monitor_);
    idle_ = idle;
    if (on == on_) return;
    on_ = on;
    state_.lock();
  }
  tell(!on);
}

void VaultGate::onChange(Listener listener) {
  Base::Monitor::Hold hold(monitor_);
  changed_ = std::move(listener);
}

void VaultGate::tell(bool open) {
  Listener listener;
  {
    Base::Monitor::Hold hold(monitor_);
    listener = changed_;
  }
  if (listener) listener(open);
}

}  // namespace PlimCore
