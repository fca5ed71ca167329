#include "plim-host/Windows/Panel/SetupView.h"

#include <QGraphicsOpacityEffect>
#include <QGuiApplication>
#include <QPainter>
#include <QShortcut>

#include "plim-host/Windows/Look/Controls.h"
#include "plim-host/Windows/Look/Look.h"
#include "plim-host/Windows/Look/Panels.h"
#include "plim-host/Windows/Look/Spoken.h"
#include "plim-host/Windows/Look/Symbols.h"
#include "plim-host/Windows/Look/Texts.h"

namespace plim_host {
namespace {

constexpr int viewWidth = 440;

/// The step's number in a circle, or a check mark once it is done.
QPixmap mark(size_t number, const SetupPage::Step& step) {
  constexpr int side = 24;
  const double scale = qGuiApp->devicePixelRatio();
  QPixmap pixmap(QSize(side, side) * scale);
  pixmap.setDevicePixelRatio(scale);
  pixmap.fill(Qt::transparent);
  const bool filled = step.done || step.current;
  QPainter painter(&pixmap);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(filled ? QPen(Qt::NoPen) : QPen(QColor(Shade::tertiary), 1.5));
  painter.setBrush(filled ? QBrush(QColor(Shade::mint)) : QBrush());
  painter.drawEllipse(QRectF(1, 1, side - 2, side - 2));
  if (step.done) {
    painter.drawPixmap(5, 5, symbol("check", 14, Shade::onMint));
    return pixmap;
  }
  QFont font = QGuiApplication::font();
  font.setPixelSize(13);
  font.setWeight(QFont::DemiBold);
  painter.setFont(font);
  painter.setPen(QColor(filled ? Shade::onMint : Shade::tertiary));
  painter.drawText(QRect(0, 0, side, side), Qt::AlignCenter, QString::number(number));
  return pixmap;
}

}  // namespace

SetupView::SetupView(GuideWindows::Pressed pressed, std::function<void()> closed)
    : pressed_(std::move(pressed)), closed_(std::move(closed)), fitted_(new FittedPage(content_, viewWidth)) {
  setAttribute(Qt::WA_DeleteOnClose);
  setFocusPolicy(Qt::ClickFocus);
  setWindowFlags(Qt::Window | Qt::WindowTitleHint | Qt::WindowCloseButtonHint);
  column(content_, 0, 0);
  auto* whole = column(this, 0, 0);
  whole->setSizeConstraint(QLayout::SetFixedSize);
  whole->addWidget(fitted_);
  connect(new QShortcut(Qt::Key_Escape, this), &QShortcut::activated, this, &QWidget::close);
}

void SetupView::show(const SetupPage& page) {
  setWindowTitle(QString::fromStdString(page.window));
  setAccessibleName(toQt(page.title));  // another window of plim's has the same title
  const QString focused = focusWidget() ? focusWidget()->objectName() : QString();
  delete page_;
  page_ = new QWidget;
  auto* items = column(page_, 24, 16);
  items->addWidget(header(page));
  auto* steps = new QVBoxLayout;
  steps->setSpacing(8);
  for (size_t at = 0; at < page.steps.size(); at++) steps->addWidget(step(at, page.steps[at]));
  items->addLayout(steps);
  if (!page.note.empty()) items->addWidget(note(page.note));
  content_->layout()->addWidget(page_);
  page_->show();  // until then it takes no room, and a window without any leaves the screen
  fitted_->fit();
  layout()->activate();
  keepOnScreen(*this);
  auto* again = focused.isEmpty() ? nullptr : page_->findChild<QWidget*>(focused);
  if (!again || !again->isEnabled()) again = page_->findChild<QWidget*>("current");
  // Return does nothing where no step is next.
  (again ? again : this)->setFocus();
}

QWidget* SetupView::header(const SetupPage& page) const {
  auto* made = new QWidget;
  auto* items = column(made, 0, 4);
  items->addWidget(plain(wrapped(page.title, {.pixels = 18, .weight = QFont::DemiBold})));
  auto* line = new QHBoxLayout;
  line->setSpacing(6);
  line->addWidget(plain(label(page.count, {.color = page.ready ? Shade::mint : Shade::secondary})), 0, Qt::AlignTop);
  line->addWidget(plain(wrapped(page.said, {.color = Shade::secondary})), 1);
  items->addLayout(line);
  return made;
}

QWidget* SetupView::step(size_t place, const SetupPage::Step& step) const {
  auto* card = new Card(Shade::surface, 12);
  if (step.current) card->setBorder(Shade::over(Shade::mint, 0.5, Shade::surface), 1);
  auto* items = row(card, 14, 12);
  auto* picture = new QLabel;
  picture->setPixmap(mark(place + 1, step));
  items->addWidget(picture);
  auto* words = new QVBoxLayout;
  words->setSpacing(2);
  words->addWidget(plain(wrapped(step.title, {.pixels = 14, .weight = QFont::DemiBold})));
  words->addWidget(plain(wrapped(step.detail, {.pixels = 12, .color = Shade::secondary})));
  items->addLayout(words, 1);
  if (!step.also.empty()) items->addWidget(button(place, step, true));
  if (!step.button.empty()) items->addWidget(button(place, step, false));
  nameControls(*card, {step.title}, step.detail);
  if (step.waits) {
    auto* faint = new QGraphicsOpacityEffect(card);
    faint->setOpacity(0.55);
    card->setGraphicsEffect(faint);
  }
  return card;
}

MacActionStyle* SetupView::button(size_t place, const SetupPage::Step& step, bool also) const {
  const bool isMain = step.current && !also;
  auto* made = new MacActionStyle(also ? step.also : step.button,
                                  isMain ? MacActionStyle::Kind::primary : MacActionStyle::Kind::secondary,
                                  MacActionStyle::Size::regular, [this, place, also] { pressed_(place, also); });
  made->setObjectName(isMain ? "current" : (also ? "also " : "step ") + QString::number(place));
  made->setEnabled(step.enabled);
  return made;
}

QWidget* SetupView::note(const std::string& text) const {
  auto* card = new Card(Shade::raised);
  auto* items = row(card, 12, 8);
  auto* picture = new QLabel;
  picture->setPixmap(symbol("info", 16, Shade::secondary));
  items->addWidget(picture, 0, Qt::AlignTop);
  items->addWidget(wrapped(text, {.pixels = 12, .color = Shade::secondary}), 1);
  return card;
}

}  // namespace plim_host
