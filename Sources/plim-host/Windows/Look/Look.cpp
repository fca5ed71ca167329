#include "plim-host/Windows/Look/Look.h"

#include <QKeyEvent>
#include <QLineEdit>
#include <QPointer>
#include <QPushButton>
#include <QScreen>
#include <QStyleFactory>

#include "PlimHost/Windows/HiddenWindows.h"
#include "plim-host/Windows/Look/Shade.h"
#include "plim-host/Windows/Look/Spoken.h"
#include "plim-host/Windows/Look/Symbols.h"
#include "plim-host/Windows/Look/Texts.h"

namespace plim_host {
namespace {

constexpr int textPixels = 13;

QPalette colors() {
  QPalette palette;
  auto set = [&](QPalette::ColorRole role, QRgb color) { palette.setColor(role, QColor(color)); };
  set(QPalette::Window, Shade::background);
  set(QPalette::Base, Shade::surface);
  set(QPalette::AlternateBase, Shade::raised);
  set(QPalette::Button, Shade::raised);
  set(QPalette::ToolTipBase, Shade::raised);
  set(QPalette::Light, Shade::strongLine);
  set(QPalette::Midlight, Shade::line);
  set(QPalette::Mid, Shade::line);
  set(QPalette::Dark, Shade::line);
  set(QPalette::Shadow, Shade::background);
  for (auto role :
       {QPalette::WindowText, QPalette::Text, QPalette::ButtonText, QPalette::ToolTipText, QPalette::BrightText})
    set(role, Shade::text);
  set(QPalette::PlaceholderText, Shade::tertiary);
  set(QPalette::Highlight, Shade::mint);
  set(QPalette::HighlightedText, Shade::onMint);
  set(QPalette::Link, Shade::mint);
  for (auto role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText})
    palette.setColor(QPalette::Disabled, role, QColor(Shade::tertiary));
  return palette;
}

/// What the palette alone cannot say. %1 surface, %2 raised, %3 line, %4 strong line, %5 mint, %6 secondary, %7 text,
/// %8 edge.
constexpr const char* sheet = R"(
QLineEdit, QPlainTextEdit, QTextEdit { background: %1; border: 1px solid %8; border-radius: 6px; padding: 5px 8px; }
QLineEdit:focus, QPlainTextEdit:focus, QTextEdit:focus { border: 1px solid %5; }
QComboBox { background: %2; border: 1px solid %8; border-radius: 6px; padding: 5px 10px; min-height: 18px; }
QComboBox:focus { border: 1px solid %5; }
QComboBox::drop-down { border: 0; width: 20px; }
QComboBox QAbstractItemView { background: %2; border: 1px solid %4; selection-background-color: %4; selection-color: %7; }
QToolTip { background: %2; color: %7; border: 1px solid %4; padding: 4px; }
QMenu { background: %2; border: 1px solid %4; padding: 4px; }
QMenu::item { padding: 5px 18px; border-radius: 4px; }
QMenu::item:selected { background: %4; }
QMenu::separator { height: 1px; background: %4; margin: 4px 8px; }
QScrollBar { background: transparent; border: 0; }
QScrollBar:vertical { width: 10px; }
QScrollBar:horizontal { height: 10px; }
QScrollBar::handle { background: %4; border-radius: 3px; margin: 2px; }
QScrollBar::handle:hover { background: %6; }
QScrollBar::handle:vertical { min-height: 28px; }
QScrollBar::handle:horizontal { min-width: 28px; }
QScrollBar::add-line, QScrollBar::sub-line { width: 0; height: 0; }
QScrollBar::add-page, QScrollBar::sub-page { background: transparent; }
QSplitter::handle { background: %3; }
)";

/// Return presses the button that has the keyboard, as it does elsewhere, and a double click presses one once.
class ButtonPresses : public QObject {
 public:
  using QObject::QObject;

 protected:
  bool eventFilter(QObject* on, QEvent* event) override {
    if (event->type() == QEvent::MouseButtonDblClick) return qobject_cast<QPushButton*>(on) != nullptr;
    if (event->type() != QEvent::KeyPress) return false;
    const int key = static_cast<QKeyEvent*>(event)->key();
    auto* button = key == Qt::Key_Return || key == Qt::Key_Enter ? qobject_cast<QPushButton*>(on) : nullptr;
    if (button) button->click();
    return button != nullptr;
  }
};

/// What holds for every window. Menus, lists and tips belong to the window they open from.
class WindowManners : public QObject {
 public:
  using QObject::QObject;

 protected:
  bool eventFilter(QObject* on, QEvent* event) override {
    if (event->type() != QEvent::Polish && event->type() != QEvent::KeyPress) return false;
    // Qt tells readers of the screen of a cursor's first place. As the keyboard comes into the field, that would take
    // the place of the field's name.
    auto* field = event->type() == QEvent::Polish ? qobject_cast<QLineEdit*>(on) : nullptr;
    if (field) field->setCursorPosition(field->cursorPosition());
    auto* window = qobject_cast<QWidget*>(on);
    if (!window || !window->isWindow()) return false;
    if (event->type() == QEvent::KeyPress) return closes(*window, static_cast<QKeyEvent&>(*event));
    const QWidget* from = window->parentWidget();
    if (from && window->windowRole().isEmpty()) window->setWindowRole(from->window()->windowRole());
    return false;
  }

 private:
  /// A key comes here once nothing in the window took it. What covers the screen ends in its own way.
  static bool closes(QWidget& window, const QKeyEvent& key) {
    const bool isFramed = !(window.windowFlags() & Qt::FramelessWindowHint);
    return isFramed && (key.matches(QKeySequence::Cancel) || key.matches(QKeySequence::Close)) && window.close();
  }
};

}  // namespace

void hideFromPictures(QWidget& window) { window.setWindowRole(toQt(HiddenWindows::role)); }

void dress(QApplication& app) {
  QApplication::setStyle(QStyleFactory::create("Fusion"));
  QApplication::setPalette(colors());
  // By its name: what the desktop calls plain "sans" often has no Korean.
  QFont font("Noto Sans CJK KR");
  font.setPixelSize(textPixels);
  QApplication::setFont(font);
  QApplication::setWindowIcon(ownIcon());
  app.installEventFilter(new ButtonPresses(&app));
  app.installEventFilter(new WindowManners(&app));
  beginSpeaking();
  auto name = [](QRgb color) { return QColor(color).name(); };
  app.setStyleSheet(QString(sheet).arg(name(Shade::surface), name(Shade::raised), name(Shade::line),
                                       name(Shade::strongLine), name(Shade::mint), name(Shade::secondary),
                                       name(Shade::text), name(Shade::edge)));
}

namespace {

constexpr QSize frame(10, 34);  // what a window manager puts around it, at most

}  // namespace

QSize largest(const QWidget& window) { return window.screen()->availableGeometry().size() - frame; }

void placeInMiddle(QWidget& window, QSize usual) {
  const QRect room = window.screen()->availableGeometry();
  window.setMinimumSize(window.minimumSize().boundedTo(largest(window)));
  window.resize(usual.boundedTo(largest(window)));
  window.move(room.center() - QRect({}, window.size() + frame).center());
}

void keepOnScreen(QWidget& window) {
  const QRect room = window.screen()->availableGeometry(), frame = window.frameGeometry();
  const QPoint beyond(std::max(0, frame.right() - room.right()), std::max(0, frame.bottom() - room.bottom()));
  if (window.isVisible() && !beyond.isNull()) window.move(window.pos() - beyond);
}

bool isOnScreen(const QRect& place) { return QGuiApplication::screenAt(place.center()) != nullptr; }

void bringToFront(QWidget& window) {
  const bool isNew = !window.isVisible() && !window.testAttribute(Qt::WA_Moved);
  if (!window.parentWidget() && (isNew || !isOnScreen(window.geometry()))) {
    const QScreen* screen = QGuiApplication::screenAt(QCursor::pos());
    const QRect room = (screen ? screen : QGuiApplication::primaryScreen())->availableGeometry();
    if (isNew) window.adjustSize();
    window.move(room.center() - window.rect().center());
  }
  window.show();
  window.raise();
  window.activateWindow();
}

Reply hear(QObject* control, std::function<void(const Outcome&)> told) {
  return [control = QPointer(control), told = std::move(told)](const Outcome& outcome) {
    later(qApp, [=] {
      if (control) told(outcome);
    });
  };
}

}  // namespace plim_host
