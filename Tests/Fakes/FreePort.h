#pragma once

#include <string>

/// A port of this machine at which nobody listens, for a program that the test starts. Nobody else gets it before the
/// test program ends.
std::string freePort();
