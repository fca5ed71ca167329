#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <set>
#include <string>

#include "PlimCore/Person/PushBook.h"
#include "PlimLink/RendezvousPoster.h"

namespace PlimMCP {
struct PhoneCard;
struct SignInCard;
}  // namespace PlimMCP

/// Notifications wake paired phones that are not connected. The rendezvous service brings them there.
namespace plim_host {

struct Host;
struct DeviceMessage;

struct Pushes {
  PlimLink::RendezvousPoster poster;
  std::string machine;  ///< its name, for the person
  PlimCore::PushBook book = {};
  bool isRead = false;  ///< what "pushes.json" held before
};

/// With the book of "pushes.json". One that holds something else counts as empty, and is set aside when the book is
/// first written; one that cannot be read now is tried again before the book is used. Missing when nothing can be sent.
/// `machine` is its name, and `web` outlives them.
std::shared_ptr<Pushes> makePushes(const System::KeyAndCertificates& identity, const std::string& service,
                                   const std::string& machine, const System::HTTPS::Caller& web);

/// Something to know, which needs no answer. Gives the number of phones.
int64_t pushNotice(Host& host, const PlimWords::Phrase& title, const PlimWords::Phrase& body);

/// A phone tells how it can be woken.
void tokenTold(const DeviceMessage& message);
/// It speaks that language.
void languageTold(Host& host, const std::string& device, PlimWords::Lang lang);

// Cards wake all phones that are away, or `only` one of them by its key.
void pushConfirm(Host& host, const PlimMCP::PhoneCard& card, const std::optional<std::string>& only = {});
/// Gives the number of phones.
int64_t pushSignIn(Host& host, const PlimMCP::SignInCard& card, double life,
                   const std::optional<std::string>& only = {});

/// Of the devices that are connected now.
std::set<std::string> connectedKeys(const Host& host);
/// Whether a card would reach a phone that is not connected.
bool canWakePhones(const Host& host);

}  // namespace plim_host
