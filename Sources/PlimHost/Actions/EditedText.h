#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "PlimCore/Outline/TextCursor.h"
#include "PlimHost/Actions/SinkServices.h"

namespace plim_host {

/// The text of several lines that has the keyboard, while keys are typed into it. Its editor may indent and close
/// brackets by itself: what it has put at the beginning or the end of a typed line is taken back, and nothing else.
/// Where the text does not tell what stands around its caret, keys are only typed.
class EditedText {
 public:
  using Send = std::function<void(const std::string& keys)>;
  /// `send` types keys. To be made before the first.
  EditedText(const SinkServices& services, std::string app, Send send);

  void type(std::string_view text);
  /// To be called at the end of a line, before its Return or once all is typed.
  void endLine();
  /// Presses Return.
  void breakLine();

 private:
  bool look();
  bool awaitKeys();

  const SinkServices services_;
  const std::string app_;
  const Send send_;
  std::optional<PlimCore::TextCursor> now_;  ///< missing once it tells something unexpected
  int64_t place_ = 0;                        ///< where the caret comes to with what was typed
  bool mayWiden_ = false;
  std::string behind_;  ///< what stood behind the caret before the first key
};

}  // namespace plim_host
