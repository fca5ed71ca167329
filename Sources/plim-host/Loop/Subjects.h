#pragma once

#include <memory>

namespace PlimCore {
struct Policy;
}

namespace plim_host {

/// What the host holds of the subjects that `Host.cpp` lists. A reference to one of them can be had without its header,
/// so only who uses a subject reads what it is made of.
class Subjects {
 public:
  explicit Subjects(const PlimCore::Policy& policy);

  template <class Subject>
  operator Subject&() const;

 private:
  struct All;
  std::shared_ptr<All> all_;
};

}  // namespace plim_host
