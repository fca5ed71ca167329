#include "plim-host/Windows/Settings/RestartBar.h"

#include <QPainter>

#include "Base/Text/Text.h"
#include "plim-host/Windows/Look/Panels.h"
#include "plim-host/Windows/Look/Symbols.h"
#include "plim-host/Windows/Look/Texts.h"
#include "plim-host/Windows/Settings/SettingsButton.h"

namespace plim_host {
namespace {

using PlimProtocol::HostOption;
using PlimWords::phrase;

std::string changes(const std::vector<HostOption>& pending) {
  std::vector<std::string> said;
  for (const HostOption& each : pending) {
    said.push_back(each.title + ": " + each.valueTitle() + " → " + each.nextTitle().value_or(""));
  }
  return Base::joined(said, " · ");
}

}  // namespace

RestartBar::RestartBar(OptionRows& rows, std::function<void()> later)
    : rows_(rows), later_(std::move(later)), all_(column(this, 0, 0)) {
  setAutoFillBackground(true);
  setPalette(QColor(Shade::surface));
}

void RestartBar::draw(const SettingsModel& model) {
  const PlimProtocol::HostOptions& options = model.state->options;
  const std::vector<HostOption> pending = options.pending();
  const HostOption* restart = options.restart();
  const std::optional<HostOption> button = restart ? std::optional(*restart) : std::nullopt;
  setVisible(!pending.empty() && pending != model.later);
  if (content_ && pending == pending_ && button == restart_) return;
  pending_ = pending;
  restart_ = button;
  delete content_;
  all_->addWidget(content_ = content(options));
}

QWidget* RestartBar::content(const PlimProtocol::HostOptions& options) const {
  auto* content = new QWidget;
  auto* line = new QHBoxLayout(content);
  line->setContentsMargins(20, 12, 20, 12);
  line->setSpacing(12);
  auto* mark = new QLabel;
  mark->setPixmap(symbol("rotate-cw", 18, Shade::text));
  line->addWidget(mark);
  auto* texts = new QVBoxLayout;
  texts->setSpacing(2);
  texts->addWidget(wrapped(say(phrase("다시 켜야 바뀌는 설정이 %@개 있어요", pending_.size()), rows_.lang),
                           {.weight = QFont::DemiBold}));
  texts->addWidget(wrapped(changes(pending_), {.pixels = 12, .color = Shade::secondary}, 2));
  line->addLayout(texts, 1);

  const std::string working = say(phrase("하는 중"), rows_.lang);
  line->addWidget(
      new SettingsButton(rows_.answers, "later", say(phrase("나중에"), rows_.lang), false, working, later_));
  if (const HostOption* restart = options.restart()) {
    auto* now = new SettingsButton(rows_.answers, "restart now", say(phrase("지금 다시 켜기"), rows_.lang), true,
                                   working, [&rows = rows_, restart = *restart] {
                                     rows.answers.await("restart now");
                                     rows.change(restart, restart.action->id);
                                   });
    now->setToolTip(QString::fromStdString(restart->action->detail.value_or("")));
    line->addWidget(now);
  } else {
    QLabel* how = wrapped(say(phrase("터미널의 plim-host를 다시 실행해요"), rows_.lang),
                          {.pixels = 12, .color = Shade::secondary});
    how->setMaximumWidth(160);
    line->addWidget(how);
  }
  return content;
}

void RestartBar::paintEvent(QPaintEvent*) { QPainter(this).fillRect(0, 0, width(), 1, QColor(Shade::line)); }

}  // namespace plim_host
