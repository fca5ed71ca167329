#pragma once

/// What a lock guards, and what its holder alone may call: the compiler checks both (-Wthread-safety).
///
///     Monitor monitor_;
///     int count_ GUARDED_BY(monitor_) = 0;
///     void add() HOLDING(monitor_);                                    // its caller holds the monitor
///     hold.wait([&]() HOLDING(monitor_) { return count_ > 0; });       // so does a lambda that a wait calls
#define GUARDED_BY(lock) __attribute__((guarded_by(lock)))
#define HOLDING(lock) __attribute__((exclusive_locks_required(lock)))
