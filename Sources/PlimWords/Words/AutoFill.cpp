#include "PlimWords/Words.h"

namespace PlimWords::Words {

/// Filling passwords and approving passkeys.
static constexpr Row autoFillRows[] = {
    // clang-format off
    {"Mac 자동 채우기", "AutoFill on this Mac"},
    {"이 plim.app에는 자동 채우기가 들어 있지 않아요. 새 plim.app을 받으면 생겨요",
     "This plim.app was built without AutoFill. A new plim.app brings it"},
    {"로그인할 때 켜기를 켠 plim만 자동 채우기에 답해요",
     "Only plim running with Start at login answers AutoFill"},
    {"Safari에서 plim 비밀번호 쓰기", "Use plim passwords in Safari"},
    {"plim가 몇 초 꺼졌다 켜지면 끝나요. 연결된 기기는 다시 붙어요",
     "plim stops for a few seconds and starts again, and that's it. Connected devices reconnect"},
    {"다음 창에서 허용을 누르면 끝나요. 암호 칸에서 plim를 골라 채우고, 채울 때마다 Touch ID로 확인해요",
     "Allow it in the next window and you're done. Pick plim in a password field to fill; plim asks for Touch ID every time"},
    {"iPhone에도 켜기", "Turn on for iPhone too"},
    {"iPhone에 알림이 가요. plim 설정 맨 위의 켜기를 누르면 끝나요",
     "Your iPhone gets a notification. Tap Turn on at the top of plim's settings there"},
    {"iPhone에서도 plim 비밀번호 쓰기", "Use plim passwords on iPhone too"},
    {"plim를 열고 설정 맨 위의 켜기를 눌러 주세요",
     "Open plim and tap Turn on at the top of Settings"},
    {"알림을 받을 iPhone이 없어요. iPhone에서 plim를 한 번 열면 생겨요",
     "No iPhone can get a notification yet. Open plim on your iPhone once"},
    {"Mac 화면에 확인 창이 이미 떠 있어요. Mac에서 허용을 눌러 주세요",
     "macOS's window is already up on the Mac's screen. Allow it there"},
    {"Mac 화면에 확인 창을 띄웠어요. Mac에서 허용을 눌러 주세요",
     "A window came up on the Mac's screen. Allow it there"},
    {"iPhone %@대에 알림을 보냈어요", "Sent a notification to %@ iPhone(s)"},
    {"자동 완성 목록에 아이디 보이기", "Show accounts in AutoFill's list"},
    {"로그인과 패스키의 아이디가 암호 칸의 목록에 떠요. 고르면 plim가 Touch ID로 확인한 뒤 채워요",
     "Logins' and passkeys' accounts show in a password field's list. Picking one fills after Touch ID in plim"},
    {"목록에 아무것도 올리지 않아요. 암호 칸의 plim 메뉴에서 골라요",
     "Nothing goes in the list. Pick from plim's menu in the password field"},
    {"Mac 앞에 없을 때 폰으로 패스키 승인",
     "Approve passkeys on your phone when away from the Mac"},
    {"Mac에서 패스키를 쓸 때 Touch ID에 몇 초 답이 없으면 폰에도 카드가 떠요. 폰의 Face ID로 승인해요",
     "When a passkey is used on the Mac and Touch ID goes unanswered for a few seconds, a card comes up on your phone too. Approve it with the phone's Face ID"},
    {"패스키는 Mac의 Touch ID로만 승인해요",
     "Passkeys are approved with the Mac's Touch ID only"},
    {"Mac에서 %@ 패스키로 로그인하려고 해요. Mac 앞에 계시지 않으면 여기서 승인해 주세요.",
     "The Mac wants to sign in with the passkey %@. If you are not at the Mac, approve it here."},
    {"Chrome에서 %@에 %@ 계정으로 로그인하려고 해요. plim 금고의 패스키로 서명해요. Mac 앞에 계시지 않으면 여기서 승인해 주세요.",
     "Chrome wants to sign in to %@ as %@, signing with the passkey in the plim vault. If you're away from the Mac, approve it here."},
    {"Chrome에서 %@에 %@ 패스키로 로그인하려고 해요. Mac 앞에 계시지 않으면 여기서 승인해 주세요.",
     "Chrome on your Mac wants to sign in to %@ with the %@ passkey. If you're not at the Mac, approve it here."},
    {"Mac에서 %@의 새 패스키를 plim 금고에 저장하려고 해요. Mac 앞에 계시지 않으면 여기서 승인해 주세요.",
     "The Mac wants to keep a new passkey for %@ in the plim vault. If you are not at the Mac, approve it here."},
    {"승인하면 이 폰의 Face ID를 묻고, Mac의 Touch ID 창은 닫혀요. 하지 않은 일이면 거절해 주세요.",
     "Approving asks this phone's Face ID and closes the Mac's Touch ID window. If you didn't start this, decline."},
    // clang-format on
};
constinit const Table autoFill = autoFillRows;

}  // namespace PlimWords::Words
