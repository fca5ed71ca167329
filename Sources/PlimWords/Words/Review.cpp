#include "PlimWords/Words.h"

namespace PlimWords::Words {

/// Connecting an app device for reviews, and leaving a note.
static constexpr Row reviewRows[] = {
    // clang-format off
    {"연결하지 않았어요", "Not connected"},
    {"남겼어요. Mac의 에이전트가 읽어요", "Left. The agent on the Mac reads it"},
    {"이 Mac에 plim가 없어요", "plim is not on this Mac"},
    {"보내는 중…", "Sending…"},
    {"%@에 남겼어요. 에이전트가 읽어요", "Left on %@. The agent reads it"},
    {"Mac의 plim 메뉴에서 '앱 기기 연결…'을 누르면 나오는 여덟 자리 숫자를 넣어 주세요",
     "Enter the eight digits that plim's menu on the Mac shows under 'Connect an App Device…'"},
    {"여덟 자리 숫자를 넣어 주세요", "Enter eight digits"},
    {"연결하기", "Connect"},
    {"연결하는 중…", "Connecting…"},
    {"%@에 연결했어요", "Connected to %@"},
    {"코드가 맞지 않거나 10분이 지났어요. Mac에서 새 코드를 받아 주세요",
     "The code is wrong or its 10 minutes are over. Get a new one on the Mac"},
    {"이 코드는 다른 기기가 먼저 썼어요. Mac에서 새 코드를 받아 주세요",
     "Another device used this code first. Get a new one on the Mac"},
    {"Mac에 닿지 않아요. Mac에서 plim가 켜져 있는지 봐 주세요",
     "Cannot reach the Mac. Check that plim is running there"},
    {"Mac이 받지 않았어요: %@", "The Mac did not take it: %@"},
    {"보내지 못했어요: %@", "Not sent: %@"},
    // clang-format on
};
constinit const Table review = reviewRows;

}  // namespace PlimWords::Words
