#pragma once

#include "Base/ByKind.h"
#include "PlimCore/Actions/Action.h"

namespace PlimCore {

/// What most code does alike with, for functions that name every kind of action (`Base::ByKind`).
template <class Kind>
concept VaultAction =
    Base::OneOf<Kind, Action::KeepSecret, Action::KeepFile, Action::MakePassword, Action::GroupSecrets,
                Action::ForgetSecret, Action::TakeSecrets, Action::GiveBackSecrets, Action::SetPlain>;
template <class Kind>
concept InputAction = Base::OneOf<Kind, Action::Click, Action::Type, Action::Key, Action::Scroll, Action::Drag,
                                  Action::Hover, Action::Menu, Action::Desktop>;

/// The application that the action itself names.
std::optional<std::string> namedApp(const Action& action);

}  // namespace PlimCore
