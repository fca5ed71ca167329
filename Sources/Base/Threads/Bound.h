#pragma once

#include <memory>
#include <utility>

namespace Base {

/// Everything that is bound on this thread, innermost first. A task takes its starter's along.
struct Binding {
  const void* key;
  std::shared_ptr<const void> value;
  std::shared_ptr<const Binding> outer;
};
using Bindings = std::shared_ptr<const Binding>;

Bindings bindings();
void setBindings(Bindings bindings);

/// A value bound to the running call: whatever the call reaches can read it without being handed it, also in the tasks
/// it starts. Each is one constant of static storage:
///
///     inline const Base::Bound<CallerName> callerName;
///     auto bound = callerName.with("Mail");     // until the end of the block
///     if (const CallerName* name = callerName.get()) ...
template <class T>
class Bound {
 public:
  /// Binds for as long as it lives; ends in the reverse order of beginning.
  class [[nodiscard]] Scope {
   public:
    Scope(const Bound& bound, T value) : outer_(bindings()) {
      setBindings(std::make_shared<Binding>(Binding{&bound, std::make_shared<const T>(std::move(value)), outer_}));
    }
    ~Scope() { setBindings(std::move(outer_)); }
    Scope(const Scope&) = delete;
    Scope& operator=(const Scope&) = delete;

   private:
    Bindings outer_;
  };

  Scope with(T value) const { return Scope(*this, std::move(value)); }

  /// The innermost value; missing when none is bound. Valid until its scope ends.
  const T* get() const {
    for (const Binding* each = bindings().get(); each; each = each->outer.get()) {
      if (each->key == this) return static_cast<const T*>(each->value.get());
    }
    return nullptr;
  }

 private:
  char place_ = 0;  // gives each constant an address of its own
};

}  // namespace Base
