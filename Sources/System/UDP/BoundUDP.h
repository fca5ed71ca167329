#pragma once

#include <cstdint>
#include <stdexcept>
#include <string>
#include <string_view>

/// One question to a UDP server from one of this machine's interfaces.
namespace System::BoundUDP {

struct Failure : std::runtime_error {
  using std::runtime_error::runtime_error;
};
struct NoAnswer : Failure {
  NoAnswer() : Failure("no answer") {}
};

struct Question {
  std::string bytes;
  std::string host;  ///< IPv4 in numbers
  uint16_t port = 0;
  std::string interface;   ///< by its name
  int64_t tries = 1;       ///< at least one is made
  double firstWait = 0.5;  ///< seconds; doubles with each try
};

/// The first answer, at most 548 bytes of it. Throws Failure, and NoAnswer also once the running task is stopped.
std::string exchange(const Question& question);

}  // namespace System::BoundUDP
