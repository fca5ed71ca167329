#pragma once

#include <any>

/// What a call keeps in mind for as long as it only looks, so that it need not ask the same again. It is forgotten when
/// the call's thread waits for anything, and when anybody does something: the call, another one or the person.
namespace Base::Moment {

/// Until the end of this the thread keeps things in mind.
class [[nodiscard]] Keeping {
 public:
  Keeping();
  ~Keeping();
  Keeping(const Keeping&) = delete;
  Keeping& operator=(const Keeping&) = delete;
};

/// This thread waits: it forgets.
void passes();
/// Something is done: all threads forget.
void changes();

/// For whoever keeps something; empty in each new moment. Null where nothing is kept.
std::any* memory();

}  // namespace Base::Moment
