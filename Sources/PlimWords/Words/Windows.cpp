#include "PlimWords/Words.h"

namespace PlimWords::Words {

/// What this machine's own windows say, and the errors in them.
static constexpr Row windowsRows[] = {
    // clang-format off
    {"plim 기기 추가", "Add a plim Device"},
    {"iPhone의 plim 앱에서\n이 QR을 찍으세요", "Scan this QR with\nthe plim app on iPhone"},
    {"찍은 폰만 이 Mac을 보고 조작할 수 있어요.", "Only the phone that scans it can see and use this Mac."},
    {"페어링 QR", "Pairing QR"},
    {"기다리는 중", "Waiting"},
    {"%@:%@ 남음", "%@:%@ left"},
    {"끝났어요. 폰을 확인하세요.", "Done. Check your phone."},
    {"시간이 지났어요. 다시 실행하세요.", "Time ran out. Run it again."},
    {"앱 기기 연결", "Connect an App Device"},
    {"이 Mac에는 %@의 문을 여는 키가 없어서 기기에서 보낼 수 없어요. 시뮬레이터에서는 연결 없이 보낼 수 있어요.",
     "This Mac has no key to the door of %@, so devices cannot send to it. A simulator can send without connecting."},
    {"연결 목록을 읽지 못했어요: %@", "The list of connected devices could not be read: %@"},
    {"기기에서 만드는 앱의 리뷰 모드로 처음 코멘트를 남기면 코드를 물어요. 이 숫자를 넣어 주세요. 10분 동안 쓸 수 있어요.",
     "The first comment you leave in your app's review mode on a device asks for a code. Enter these digits there. They work for 10 minutes."},
    {"연결하지 못했어요: %@", "Could not connect: %@"},
    {"%@이(가) 아직 설정되지 않았어요", "%@ is not set up yet"},
    {"%@의 %@을(를) 연결했어요. 이제 그 앱의 코멘트가 이 Mac에 와요.",
     "Connected %2$@ on %1$@. Comments from that app now come to this Mac."},
    {"%@의 앱을(를) 연결했어요. 이제 그 앱의 코멘트가 이 Mac에 와요.",
     "Connected an app on %@. Comments from that app now come to this Mac."},
    {"%@ 금고에 닿지 못했어요: %@", "The vault at %@ could not be reached: %@"},
    {"%@ 금고가 거절했어요 (%@): %@", "The vault at %@ refused (%@): %@"},
    // clang-format on
};
constinit const Table windows = windowsRows;

}  // namespace PlimWords::Words
