#include "Desktop/Accessibility/Element.h"

#include "Base/Text/Hash.h"

namespace Desktop {

namespace {

const std::string nothing;

}  // namespace

Element::Element(std::string_view program, std::string_view path)
    : name_(std::make_shared<const Name>(std::string(program), std::string(path),
                                         Base::hash(path, Base::hash(program)))) {}

const std::string& Element::program() const { return name_ ? name_->program : nothing; }
const std::string& Element::path() const { return name_ ? name_->path : nothing; }

bool Element::operator==(const Element& other) const {
  if (name_ == other.name_) return true;
  return name_ && other.name_ && name_->hash == other.name_->hash && name_->path == other.name_->path &&
         name_->program == other.name_->program;
}

}  // namespace Desktop
