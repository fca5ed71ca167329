#pragma once

#include <QAbstractItemView>
#include <QAccessibleWidget>
#include <functional>
#include <string>
#include <vector>

namespace plim_host {

/// Programs that read the screen are told what this file says. Once, before the first window.
void beginSpeaking();

/// What programs that read the screen say of each control on `row`: what it belongs to, from the widest to the
/// narrowest, and then its own word. `explained` describes those that are not described yet. Once they all are on it.
/// Where one holds the other, the last call tells.
void nameControls(QWidget& row, const std::vector<std::string>& about, const std::string& explained = {});

/// It is read out as it comes into sight: its name, or the text of a label.
void readWhenShown(QWidget& notice);

/// The keyboard gets to something that only tells, so that it is read out: all of these texts.
void readOut(QWidget& widget, const std::vector<std::string>& texts);

/// Has them say the row of a list where the keyboard is: Qt tells of one only as the keyboard moves within the list.
void tellRow(QAbstractItemView& list);

/// Has `made` tell those programs of the widget, in place of what Qt would. Before it gets a text.
void speakAs(QWidget& widget, std::function<QAccessibleInterface*()> made);

}  // namespace plim_host
