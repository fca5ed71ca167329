#pragma once

#include "Base/Threads/Mailbox.h"
#include "PlimHost/VaultDesk/KeepForm.h"
#include "PlimHost/VaultDesk/VaultBrowser.h"
#include "PlimHost/VaultDesk/VaultWindows.h"

/// A person at the screen, who does what the test says.
struct FakeVaultScreen : plim_host::VaultWindows {
  void show(const plim_host::VaultPage& page, Told told) override {
    if (!page.isBusy) pages.put({page, std::move(told)});
  }
  void browse(std::shared_ptr<const plim_host::VaultBrowser> browser, Wanted) override { update(std::move(browser)); }
  void update(std::shared_ptr<const plim_host::VaultBrowser> browser) override { vault = std::move(browser); }
  void reveal(const plim_host::RevealedItem& item) override { revealed.put(item); }
  void ask(std::shared_ptr<const plim_host::KeepForm> form) override { forms.put(std::move(form)); }

  plim_host::VaultPage answer(std::optional<Answer> answer) {
    auto [page, told] = pages.take().value();
    told(std::move(answer));
    return page;
  }

  Base::Mailbox<std::pair<plim_host::VaultPage, Told>> pages;
  std::shared_ptr<const plim_host::VaultBrowser> vault;
  Base::Mailbox<plim_host::RevealedItem> revealed;
  Base::Mailbox<std::shared_ptr<const plim_host::KeepForm>> forms;
};
