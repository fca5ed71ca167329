#pragma once

#include <string_view>

#include "Desktop/Accessibility/Element.h"
#include "Desktop/Accessibility/Wire.h"

namespace Desktop {

inline constexpr std::string_view rootPath = "/org/a11y/atspi/accessible/root";
/// The application element of an element's program.
inline Element rootOf(const Element& element) { return Element(element.program(), rootPath); }

/// The operations and properties of the accessibility bus.
namespace Bus {

inline constexpr const char* accessible = "org.a11y.atspi.Accessible";
inline constexpr const char* action = "org.a11y.atspi.Action";
inline constexpr const char* application = "org.a11y.atspi.Application";
inline constexpr const char* component = "org.a11y.atspi.Component";
inline constexpr const char* document = "org.a11y.atspi.Document";
inline constexpr const char* editableText = "org.a11y.atspi.EditableText";
inline constexpr const char* selection = "org.a11y.atspi.Selection";
inline constexpr const char* table = "org.a11y.atspi.Table";
inline constexpr const char* text = "org.a11y.atspi.Text";
inline constexpr const char* value = "org.a11y.atspi.Value";

inline constexpr Method getRole{accessible, "GetRole"};
inline constexpr Method getState{accessible, "GetState"};
inline constexpr Method getChildren{accessible, "GetChildren"};
inline constexpr Method getChildAtIndex{accessible, "GetChildAtIndex"};
inline constexpr Method getIndexInParent{accessible, "GetIndexInParent"};
inline constexpr Method childCount{accessible, "ChildCount"};
inline constexpr Method getAttributes{accessible, "GetAttributes"};
inline constexpr Method getInterfaces{accessible, "GetInterfaces"};
inline constexpr Method getRelationSet{accessible, "GetRelationSet"};
inline constexpr Method name{accessible, "Name"};
inline constexpr Method description{accessible, "Description"};
inline constexpr Method parent{accessible, "Parent"};
inline constexpr Method toolkitName{application, "ToolkitName"};
inline constexpr Method toolkitVersion{application, "Version"};
inline constexpr Method getApplicationBusAddress{application, "GetApplicationBusAddress"};
inline constexpr Method getExtents{component, "GetExtents"};
inline constexpr Method getAccessibleAtPoint{component, "GetAccessibleAtPoint"};
inline constexpr Method grabFocus{component, "GrabFocus"};
inline constexpr Method scrollTo{component, "ScrollTo"};
inline constexpr Method columns{table, "NColumns"};
inline constexpr Method selectedRows{table, "NSelectedRows"};
inline constexpr Method getText{text, "GetText"};
inline constexpr Method getStringAtOffset{text, "GetStringAtOffset"};
inline constexpr Method caretOffset{text, "CaretOffset"};
inline constexpr Method characterCount{text, "CharacterCount"};
inline constexpr Method setCaretOffset{text, "SetCaretOffset"};
inline constexpr Method getSelection{text, "GetSelection"};
inline constexpr Method addSelection{text, "AddSelection"};
inline constexpr Method getRangeExtents{text, "GetRangeExtents"};
inline constexpr Method insertText{editableText, "InsertText"};
inline constexpr Method deleteText{editableText, "DeleteText"};
inline constexpr Method setTextContents{editableText, "SetTextContents"};
inline constexpr Method currentValue{value, "CurrentValue"};
/// Sets a property: its interface, its name and the value.
inline constexpr Method set{"org.freedesktop.DBus.Properties", "Set"};
inline constexpr Method getActions{action, "GetActions"};
inline constexpr Method getActionName{action, "GetName"};
inline constexpr Method getKeyBinding{action, "GetKeyBinding"};
inline constexpr Method doAction{action, "DoAction"};
inline constexpr Method getAttributeValue{document, "GetAttributeValue"};
inline constexpr Method getSelectedChild{selection, "GetSelectedChild"};
inline constexpr Method selectChild{selection, "SelectChild"};

}  // namespace Bus
}  // namespace Desktop
