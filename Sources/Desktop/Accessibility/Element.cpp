#include "Desktop/Accessibility/Element.h"

namespace Desktop {

namespace {

const std::string nothing;

/// FNV-1a.
uint64_t mixed(uint64_t hash, std::string_view text) {
  for (unsigned char byte : text) hash = (hash ^ byte) * 0x100000001b3;
  return hash;
}

}  // namespace

Element::Element(std::string_view program, std::string_view path)
    : name_(std::make_shared<const Name>(std::string(program), std::string(path),
                                         mixed(mixed(0xcbf29ce484222325, program), path))) {}

const std::string& Element::program() const { return name_ ? name_->program : nothing; }
const std::string& Element::path() const { return name_ ? name_->path : nothing; }

bool Element::operator==(const Element& other) const {
  if (name_ == other.name_) return true;
  return name_ && other.name_ && name_->hash == other.name_->hash && name_->path == other.name_->path &&
         name_->program == other.name_->program;
}

}  // namespace Desktop
