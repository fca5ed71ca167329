#pragma once

#include <functional>
#include <utility>

#include "Base/Threads/Task.h"

namespace Base {

/// Waits within its scope end with this token as well as with the one of the running task or call.
class [[nodiscard]] StoppingAlsoWith {
 public:
  explicit StoppingAlsoWith(std::stop_token stop)
      : byOther_(std::move(stop), [this] { either_.request_stop(); }),
        byCaller_(currentStop(), [this] { either_.request_stop(); }),
        scope_(stoppingWith(either_.get_token())) {}

 private:
  using Callback = std::stop_callback<std::function<void()>>;
  std::stop_source either_;
  const Callback byOther_, byCaller_;
  const Bound<std::stop_token>::Scope scope_;
};

}  // namespace Base
