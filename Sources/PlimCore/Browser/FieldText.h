#pragma once

#include <optional>
#include <string>
#include <string_view>

/// What a field shows, beside the text that went into it. Programs write some of it in their own way.
namespace PlimCore::FieldText {

/// For comparing: without what makes no difference to a reader, such as spaces that do not break.
std::string plain(std::string_view text);

/// Whether the field's value says the same as the text: programs group digits, add units, change the case, and write
/// dates as people near them do. An amount with another sign is another one.
bool says(std::string_view value, std::string_view text);

/// A day like "2027-12-24" as a field has it that shows `like`: a date, or a pattern such as "DD.MM.YYYY". Missing when
/// `day` is no such day or `like` shows no date. Throws BrowserRefused when it
/// does not tell which number is the day.
std::optional<std::string> date(std::string_view day, std::string_view like);

}  // namespace PlimCore::FieldText
