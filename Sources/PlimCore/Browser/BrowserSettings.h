#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Base/JSON/Record.h"

namespace PlimCore {

/// What can hold up a page of the agent browser.
enum class BlockKind { captcha, signIn, dialog, download, upload, permission, popup, action };
constexpr auto textsOf(BlockKind) {
  using enum BlockKind;
  return Base::texts<BlockKind>({{captcha, "captcha"},
                                 {signIn, "sign_in"},
                                 {dialog, "dialog"},
                                 {download, "download"},
                                 {upload, "upload"},
                                 {permission, "permission"},
                                 {popup, "popup"},
                                 {action, "action"}});
}
/// The kinds that an agent may hand over to the person.
inline constexpr std::array reportableBlocks = {BlockKind::signIn, BlockKind::captcha, BlockKind::action};

enum class AskOrRefuse { ask, refuse };
constexpr auto textsOf(AskOrRefuse) {
  return Base::texts<AskOrRefuse>({{AskOrRefuse::ask, "ask"}, {AskOrRefuse::refuse, "refuse"}});
}
enum class DialogRule { ask, accept, dismiss };
constexpr auto textsOf(DialogRule) {
  return Base::texts<DialogRule>(
      {{DialogRule::ask, "ask"}, {DialogRule::accept, "accept"}, {DialogRule::dismiss, "dismiss"}});
}
enum class DownloadRule { ask, save, refuse };
constexpr auto textsOf(DownloadRule) {
  return Base::texts<DownloadRule>(
      {{DownloadRule::ask, "ask"}, {DownloadRule::save, "save"}, {DownloadRule::refuse, "refuse"}});
}
enum class PermissionRule { deny, ask };
constexpr auto textsOf(PermissionRule) {
  return Base::texts<PermissionRule>({{PermissionRule::deny, "deny"}, {PermissionRule::ask, "ask"}});
}
enum class PopupRule { follow, ask };
constexpr auto textsOf(PopupRule) {
  return Base::texts<PopupRule>({{PopupRule::follow, "follow"}, {PopupRule::ask, "ask"}});
}

/// The person's rules for the agent browser.
struct BrowserSettings {
  bool remote = false;  ///< agents of other machines may use it
  AskOrRefuse captcha = AskOrRefuse::ask;
  AskOrRefuse signIn = AskOrRefuse::ask;
  AskOrRefuse upload = AskOrRefuse::ask;
  DialogRule dialog = DialogRule::ask;
  DownloadRule download = DownloadRule::ask;
  PermissionRule permission = PermissionRule::deny;
  PopupRule popup = PopupRule::follow;
  bool ads = true;  ///< advertising and other noise is hidden

  /// The words that a kind of block takes as its rule, the default first.
  static std::vector<std::string_view> choices(BlockKind kind);
  std::string_view rule(BlockKind kind) const;
  /// False, and nothing changes, when the kind does not take the word.
  bool set(BlockKind kind, std::string_view word);
  /// All of them in one line, for the log.
  std::string summary() const;

  bool operator==(const BrowserSettings&) const = default;
};
BASE_JSON(BrowserSettings);

}  // namespace PlimCore
