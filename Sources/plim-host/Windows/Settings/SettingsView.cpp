#include "plim-host/Windows/Settings/SettingsView.h"

#include <QCloseEvent>

#include "plim-host/Windows/History/HistoryPane.h"
#include "plim-host/Windows/Look/Look.h"
#include "plim-host/Windows/Look/Panels.h"
#include "plim-host/Windows/Settings/RestartBar.h"
#include "plim-host/Windows/Settings/SettingsPage.h"
#include "plim-host/Windows/Settings/Sidebar.h"

namespace plim_host {
namespace {

using PlimWords::phrase;

constexpr QSize usual(1060, 680);
constexpr QSize least(720, 480);

QWidget* upright() {
  auto* line = new QWidget;
  line->setFixedWidth(1);
  line->setAutoFillBackground(true);
  line->setPalette(QColor(Shade::line));
  return line;
}

}  // namespace

SettingsView::SettingsView(const SettingsGround& ground, const SettingsActions& actions, std::function<void()> closed)
    : model_{.first = say(phrase("먼저 할 일"), ground.lang)},
      closed_(std::move(closed)),
      rows_{.window = this,
            .lang = ground.lang,
            .actions = actions,
            .answers = HostAnswers(ground.pressWait),
            .kept = [this](const auto& row) { return model_.state->options.kept(row); }},
      sidebar_(new Sidebar(ground,
                           [this](const std::string& page) {
                             model_.page = page;
                             draw();
                           })),
      content_(new QVBoxLayout),
      restart_(new RestartBar(rows_, [this] {
        model_.later = model_.state->options.pending();
        draw();
      })) {
  setWindowTitle(QString::fromStdString(say(phrase("plim 설정"), ground.lang)));
  setMinimumSize(least);
  placeInMiddle(*this, usual);
  QHBoxLayout* all = row(this, 0, 0);
  all->addWidget(sidebar_);
  all->addWidget(upright());
  all->addLayout(content_, 1);
  content_->setSpacing(0);
  content_->addWidget(restart_);
}

SettingsView::~SettingsView() {
  // They use what is gone once the other children go.
  delete pane_;
  delete page_;
  delete restart_;
}

void SettingsView::draw(std::shared_ptr<const SettingsShown> shown) {
  model_.state = std::move(shown);
  draw();
}

void SettingsView::focusPage() const { sidebar_->focus(model_.shown().value_or("")); }

void SettingsView::draw() {
  rows_.answers.came(model_.state->answered);
  sidebar_->draw(model_);
  drawPage();
  restart_->draw(model_);
}

void SettingsView::drawPage() {
  const bool history = model_.onHistory();
  if (history && !pane_) {
    delete std::exchange(page_, nullptr);
    content_->insertWidget(0,
                           pane_ = new HistoryPane(rows_.lang,
                                                   [this](const PlimProtocol::HistoryAsk& ask) {
                                                     model_.historyAsk = ask.watch ? std::optional(ask) : std::nullopt;
                                                     history_(ask);
                                                   }),
                           1);
  } else if (!history && !page_) {
    delete std::exchange(pane_, nullptr);
    content_->insertWidget(0, page_ = new SettingsPage(rows_), 1);
  }
  if (pane_) {
    pane_->draw(model_.state->history);
  } else {
    page_->draw(model_);
  }
}

bool SettingsView::event(QEvent* event) {
  if (event->type() == QEvent::WindowActivate) {
    rows_.actions.wanted();
    if (model_.historyAsk) history_(*model_.historyAsk);
  }
  return QWidget::event(event);
}

void SettingsView::closeEvent(QCloseEvent* event) {
  model_.later.clear();
  rows_.drafts.clear();
  delete std::exchange(page_, nullptr);  // with what was typed there
  if (model_.historyAsk) history_({.watch = false});
  closed_();
  event->accept();
}

}  // namespace plim_host
