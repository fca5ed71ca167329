#include "Desktop/Clipboard/Clipboard.h"

#include "Base/Threads/Monitor.h"
#include "Desktop/Clipboard/Holder.h"
#include "Desktop/Clipboard/Reading.h"

namespace Desktop {
namespace {

class XClipboard : public Clipboard {
 public:
  explicit XClipboard(Apps* apps) : apps_(apps) {}

  std::optional<std::string> text(Selection of) override {
    return readClipboard(of == Selection::copied ? "CLIPBOARD" : "PRIMARY");
  }

  void setText(std::string text, With with) override {
    Base::Monitor::Hold hold(monitor_);
    if (ClipboardHolder* holder = running()) holder->hold(std::move(text), std::move(with));
  }

  void keepCopy(std::function<bool(int32_t pid)> mayHave) override {
    Base::Monitor::Hold hold(monitor_);
    ClipboardHolder* holder = running();
    const std::optional<Copy> copy = holder ? holder->lastCopy(Selection::copied) : std::nullopt;
    if (!copy) return;
    std::vector<CopyForm> forms = readForms("CLIPBOARD");
    const std::optional<Copy> now = holder->lastCopy(Selection::copied);  // another may have come in between
    if (now && now->at == copy->at) holder->hold(std::move(forms), *copy, {.mayHave = std::move(mayHave)});
  }

  std::optional<std::string> note() override {
    Base::Monitor::Hold hold(monitor_);
    return holder_ ? holder_->note() : std::nullopt;
  }

  std::optional<int64_t> takes(int32_t pid) override {
    Base::Monitor::Hold hold(monitor_);
    return holder_ ? holder_->takes(pid) : std::nullopt;
  }

  std::optional<Copy> lastCopy(Selection of) override {
    Base::Monitor::Hold hold(monitor_);
    ClipboardHolder* holder = running();
    return holder ? holder->lastCopy(of) : std::nullopt;
  }

  int64_t changeCount() override {
    Base::Monitor::Hold hold(monitor_);
    ClipboardHolder* holder = running();
    return holder ? before_ + holder->copies() : 0;
  }

 private:
  /// Null without a server; begins anew when the old one is gone.
  ClipboardHolder* running() HOLDING(monitor_) {
    if (holder_ && holder_->alive()) return holder_.get();
    if (holder_) before_ += holder_->copies();
    holder_ = nullptr;
    if (!X11::shared()) return nullptr;  // which also keeps the tries apart
    if (std::shared_ptr<X11::Connection> connection = X11::Connection::open()) {
      holder_ = std::make_unique<ClipboardHolder>(std::move(connection), apps_);
      before_++;  // something else may be there
    }
    return holder_.get();
  }

  Apps* const apps_;
  Base::Monitor monitor_;
  std::unique_ptr<ClipboardHolder> holder_ GUARDED_BY(monitor_);
  int64_t before_ GUARDED_BY(monitor_) = 0;  // the count when the holder began
};

}  // namespace

std::unique_ptr<Clipboard> makeClipboard(Apps* apps) { return std::make_unique<XClipboard>(apps); }

}  // namespace Desktop
