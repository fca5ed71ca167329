#include "Desktop/Library.h"

#include <dlfcn.h>
#include <fmt/format.h>

#include <stdexcept>

namespace Desktop {
namespace {

[[noreturn]] void fail(const std::string& name) {
  const char* why = dlerror();
  throw std::runtime_error(fmt::format("{} cannot be used: {}", name, why ? why : "it is another version"));
}

}  // namespace

Library::Library(const std::string& name) : name_(name), handle_(dlopen(name.c_str(), RTLD_NOW | RTLD_LOCAL)) {
  if (!handle_) fail(name_);
}

void* Library::find(const char* name) const {
  void* found = dlsym(handle_, name);
  if (!found) fail(name_);
  return found;
}

}  // namespace Desktop
