#include "plim-host/Windows/Vault/VaultScreens.h"

#include "plim-host/Windows/Look/Look.h"
#include "plim-host/Windows/Vault/KeepDialog.h"
#include "plim-host/Windows/Vault/RevealDialog.h"
#include "plim-host/Windows/Vault/VaultWindow.h"
#include "plim-host/Windows/Vault/WordsWindow.h"

namespace plim_host {

VaultScreens::VaultScreens() = default;
VaultScreens::~VaultScreens() = default;

void VaultScreens::show(const VaultPage& page, Told told) {
  later(this, [this, page, told = std::move(told)] {
    const bool isNew = !words_;
    if (isNew) words_ = new WordsWindow;
    words_->turn(page, told);
    if (isNew) bringToFront(*words_);
  });
}

void VaultScreens::browse(std::shared_ptr<const VaultBrowser> browser, Wanted wanted) {
  later(this, [this, browser = std::move(browser), wanted = std::move(wanted)] {
    if (vault_) {
      vault_->turn(browser);
    } else {
      vault_ = std::make_unique<VaultWindow>(browser, wanted);
    }
    bringToFront(*vault_);
  });
}

void VaultScreens::update(std::shared_ptr<const VaultBrowser> browser) {
  later(this, [this, browser = std::move(browser)] {
    if (vault_ && vault_->isVisible()) vault_->turn(browser);
  });
}

void VaultScreens::reveal(const RevealedItem& item) {
  later(this, [item] { bringToFront(*revealDialog(item)); });
}

void VaultScreens::ask(std::shared_ptr<const KeepForm> form) {
  later(this, [form = std::move(form)] { bringToFront(*new KeepDialog(form)); });
}

}  // namespace plim_host
