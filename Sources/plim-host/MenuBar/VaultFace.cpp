#include "plim-host/MenuBar/VaultFace.h"

#include <algorithm>

#include "PlimCore/Files/PlimFolder.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/VaultDesk/VaultWindows.h"
#include "PlimMCP/Keys/ShelfRoles.h"
#include "PlimWords/Phrase.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Loop/VaultCheck.h"
#include "plim-host/MenuBar/MenuPicks.h"
#include "plim-host/Options/VaultReads.h"
#include "plim-host/OwnWindows/MenuWindows.h"

namespace plim_host {

using PlimMCP::ShelfRoles;
using PlimWords::phrase;
using PlimWords::whyOf;

VaultFace::VaultFace(Host& host)
    : post_(host.post), language_(host.language), keyFile_(PlimCore::PlimFolder::path(), logLine) {
  host.ownScreen->commands[MenuCommand::vault] = [this](Host& host) { open(host); };
  host.faces.push_back([this](const Host& host) {
    if (!isOpened_) return;
    if (const auto browser = take(host)) host.ownScreen->words().update(browser);
  });
}

void VaultFace::open(Host& host) {
  isOpened_ = true;
  snapshot_.reset();
  readKeys();
  // It is told that it came to the front, and asks then for how things stand now.
  host.ownScreen->words().browse(take(host), [this] {
    post_(MenuPicks::optionsWanted());
    post_({"vault keys", [this](Host&) { readKeys(); }});
  });
}

std::shared_ptr<const VaultBrowser> VaultFace::take(const Host& host) {
  if (snapshot_ == host.vaultShown.snapshot && shown_.keys == keys_) return {};
  snapshot_ = host.vaultShown.snapshot;
  shown_ = {language_, snapshot_->names, keys_, snapshot_->earlier, snapshot_->twins, isVaultShared(host)};
  return VaultBrowser::of(shown_, actions(), host.policy);
}

VaultDeskActions VaultFace::actions() {
  return {.change = [post = post_](const auto& change, const Reply& reply) { post(MenuPicks::option(change, reply)); },
          .shelve = [post = post_](const auto& names, const auto& to,
                                   const Reply& reply) { post(MenuPicks::shelve(names, to, reply)); },
          .revoke =
              [this](const std::string& key, const Reply& reply) {
                post_({"vault key", [=, this](Host&) { revoke(key, reply); }});
              },
          .step =
              [this](const std::string& key, const Step& step, const Reply& reply) {
                post_({"vault key", [=, this](Host& host) { this->step(host, key, step, reply); }});
              }};
}

void VaultFace::readKeys() {
  keys_ = keyFile_.load();
  std::ranges::stable_sort(keys_, std::greater(), &Key::made);
}

void VaultFace::revoke(const std::string& id, const Reply& reply) {
  change([&] { keyFile_.cutOff(id); }, "agent key " + id + " cut off in the vault window", reply);
}

void VaultFace::step(Host& host, const std::string& id, const Step& step, const Reply& reply) {
  const auto key = std::ranges::find(keys_, id, &Key::id);
  if (key == keys_.end()) return reply({});
  const Key after = ShelfRoles::stepping(*key, step);
  if (after.reach == key->reach) return reply({});
  auto apply = [=, this, agent = key->agent](const std::optional<std::string>& refusal) {
    if (refusal) return reply({false, *refusal});
    change([&] { keyFile_.step(id, step); }, "agent key " + id + " (" + agent + "): reach changed in the vault window",
           reply);
  };
  if (!ShelfRoles::grows(ShelfRoles::declared(after), ShelfRoles::declared(*key), id)) return apply({});
  host.work.start([post = post_, apply, confirm = host.ownScreen->confirm,
                   reason = say(phrase("%@ 열쇠가 쓸 수 있는 값을 늘려요", key->agent), language_)] {
    post({"vault key", [apply, refusal = confirm(reason)](Host&) { apply(refusal); }});
  });
}

void VaultFace::change(const std::function<void()>& change, const std::string& line, const Reply& reply) {
  Outcome outcome;
  try {
    change();
    logLine(line);
  } catch (const std::exception& error) {
    outcome = {false, say(phrase("열쇠 목록을 바꾸지 못했어요: %@", whyOf(error)), language_)};
  }
  readKeys();
  reply(outcome);
}

}  // namespace plim_host
