#pragma once

#include <poll.h>

#include <cerrno>
#include <span>
#include <string>
#include <string_view>

#include "Base/Files/Files.h"
#include "Base/Retried.h"
#include "System/Limit.h"

namespace System {

enum class Woken { ready, late, stopped };

/// Waits until one of the descriptors has what it is watched for (`revents` says what), or until the limit. What is
/// ready already wins over a limit that has passed.
Woken waitFor(std::span<pollfd> watched, const Limit& limit);

using Base::retried;

/// The descriptor that a call has made. Throws std::runtime_error when it made none: whoever waits for one that is not
/// there waits for ever.
Base::Descriptor made(int descriptor);

/// A sentence of what went wrong and the system's reason for it, an errno.
std::string because(std::string_view what, int number);

}  // namespace System
