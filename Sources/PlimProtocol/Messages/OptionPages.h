#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "PlimProtocol/Messages/Options.h"
#include "PlimWords/Phrase.h"

/// The pages of the options. A row names its page by the Korean title; any other title makes a page of its own.
namespace PlimProtocol::OptionPages {

inline constexpr const char* screen = "화면";
inline constexpr const char* devices = "기기";
inline constexpr const char* agent = "에이전트";
inline constexpr const char* history = "내역";
inline constexpr const char* browser = "브라우저";
inline constexpr const char* vault = "금고";
inline constexpr const char* files = "파일";
inline constexpr const char* connection = "연결";
inline constexpr const char* mac = "이 Mac";
inline constexpr const char* advanced = "고급";

struct Page {
  std::string_view key;
  std::string_view title;
  std::string_view symbol;  ///< the name of its picture
  std::string_view about;

  std::string titleIn(PlimWords::Lang lang) const { return say(PlimWords::phraseOf(title), lang); }
  std::string aboutIn(PlimWords::Lang lang) const { return say(PlimWords::phraseOf(about), lang); }
};

/// In the order in which they are listed.
const std::vector<Page>& all();
const Page* ofKey(std::string_view key);
/// By its Korean title.
const Page* ofTitle(std::string_view title);
const Page* of(const OptionPage& page);
std::string symbol(std::string_view group);

/// The pages of these rows.
std::vector<OptionPage> pages(const HostOptionRows& rows, PlimWords::Lang lang);
/// One line about the state of a page, from rows with its own among them.
std::string summary(const Page& page, const HostOptionRows& rows, PlimWords::Lang lang);

/// Whether the person types secret words into the row of that id, which no log and no other program gets.
bool takesSecret(std::string_view row);

}  // namespace PlimProtocol::OptionPages
