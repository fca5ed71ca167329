#include "PlimWords/Words.h"

namespace PlimWords::Words {

/// The settings window, beside what comes from the options and the history.
static constexpr Row settingsRows[] = {
    // clang-format off
    {"plim 설정", "plim Settings"},
    {"먼저 할 일", "To do first"},
    {"plim가 제대로 돌려면 이것부터 해 주세요.", "plim needs these before everything works."},
    {"Mac의 설정을 읽는 중…", "Reading the Mac's settings…"},
    {"연결된 폰 없음", "No phone connected"},
    {"폰 %@대 연결됨", "Phones connected: %@"},
    {"다시 켜야 바뀌는 설정이 %@개 있어요", "Settings that wait for a restart: %@"},
    {"지금 다시 켜기", "Restart now"},
    {"터미널의 plim-host를 다시 실행해요", "Run plim-host in the terminal again"},
    {"다시 켜면 %@", "After a restart: %@"},
    {"보기", "Show"},
    {"로그인으로", "Make it a login"},
    {"고치기", "Edit"},
    {"하는 중", "Working"},
    // clang-format on
};
constinit const Table settings = settingsRows;

}  // namespace PlimWords::Words
