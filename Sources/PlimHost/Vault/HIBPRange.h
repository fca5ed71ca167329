#pragma once

#include <stdexcept>
#include <string>

#include "PlimFill/Health/BreachCheck.h"

namespace PlimCore {
struct Policy;
}
namespace System::HTTPS {
class Caller;
struct Request;
struct Response;
}  // namespace System::HTTPS

namespace plim_host {

/// A public list gave no list.
struct LookupRefused : std::runtime_error {
  LookupRefused(const std::string& site, int status);
};

/// Asks for one; throws LookupRefused, or the caller's error when no answer came.
System::HTTPS::Response lookUp(const std::string& site, System::HTTPS::Request request, const PlimCore::Policy& policy,
                               const System::HTTPS::Caller& web);

/// The client of the breached-password service. Any thread may call.
class HIBPRange : public PlimFill::BreachRange {
 public:
  HIBPRange(const PlimCore::Policy& policy, const System::HTTPS::Caller& web) : policy_(policy), web_(web) {}
  std::map<std::string, int64_t> suffixes(const std::string& prefix) override;

 private:
  const PlimCore::Policy& policy_;
  const System::HTTPS::Caller& web_;
};

}  // namespace plim_host
