#pragma once

#include <cstdint>
#include <functional>
#include <stdexcept>
#include <string>
#include <string_view>

#include "PlimCore/Browser/HandsBatch.h"
#include "PlimFill/Fill/FillMessages.h"
#include "System/Local/LocalLine.h"

/// How the smaller programs reach the host: they fill forms from the vault, and show in the person's browser what
/// agents do. Only programs of the same build are answered, and only the host is asked.
namespace PlimFill {

namespace FillLine {

inline constexpr std::string_view service = "app.plim.mac.fill";

struct Unreachable : std::runtime_error {
  using std::runtime_error::runtime_error;
};

/// These wait for the host. They throw Unreachable.
FillReply ask(const FillAsk& ask);
/// The agents' hands after that number; the host holds the call until there are some, for a while.
PlimCore::HandsBatch hands(int64_t after);
/// What the extension says of a tab, as it came.
void chromeTab(const std::string& report);

}  // namespace FillLine

/// The host's end. Calls are answered side by side.
class FillLineListener {
 public:
  struct Answers {
    /// `inPage` when it is for a page in the person's browser, which agents can work and read.
    std::function<FillReply(const FillAsk&, bool inPage)> ask;
    std::function<PlimCore::HandsBatch(int64_t after)> hands;
    std::function<void(const std::string& report)> chromeTab;
  };
  /// Answers from now on. Throws System::NetError.
  FillLineListener(Answers answers, System::LocalLine::Log log);

 private:
  const System::LocalLine line_;
};

}  // namespace PlimFill
