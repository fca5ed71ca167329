#pragma once

#include <QObject>
#include <QPointer>
#include <memory>

#include "PlimHost/VaultDesk/VaultWindows.h"

namespace plim_host {

class VaultWindow;
class WordsWindow;

class VaultScreens : public QObject, public VaultWindows {
 public:
  VaultScreens();
  ~VaultScreens() override;

  void show(const VaultPage& page, Told told) override;
  void browse(std::shared_ptr<const VaultBrowser> browser, Wanted wanted) override;
  void update(std::shared_ptr<const VaultBrowser> browser) override;
  void reveal(const RevealedItem& item) override;
  void ask(std::shared_ptr<const KeepForm> form) override;

 private:
  QPointer<WordsWindow> words_;
  std::unique_ptr<VaultWindow> vault_;
};

}  // namespace plim_host
