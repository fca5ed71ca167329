#include "PlimWords/Words.h"

namespace PlimWords::Words {

/// Keys whose texts name programs, windows or places that this desktop does not have. The word for the machine itself
/// is changed everywhere and needs no row.
static constexpr OwnRow desktopRows[] = {
    // clang-format off
    // Filling and approving passkeys
    {"이 plim.app에는 자동 채우기가 들어 있지 않아요. 새 plim.app을 받으면 생겨요",
     "이 plim에는 자동 채우기가 들어 있지 않아요. 새 버전을 받으면 생겨요",
     "This plim was built without AutoFill. A new version brings it"},
    {"Safari에서 plim 비밀번호 쓰기", "다른 프로그램에서 plim 비밀번호 쓰기", "Use plim passwords in other programs"},
    {"다음 창에서 허용을 누르면 끝나요. 암호 칸에서 plim를 골라 채우고, 채울 때마다 Touch ID로 확인해요",
     "누르면 끝나요. 프로그램이 plim에 청하면 창에서 골라 채우고, 채울 때마다 로그인 암호로 확인해요",
     "Press it and you're done. Programs can then ask plim to fill; you pick in a window, and plim asks for your login password every time"},
    {"Mac 화면에 확인 창이 이미 떠 있어요. Mac에서 허용을 눌러 주세요",
     "컴퓨터 화면에 확인 창이 이미 떠 있어요. 컴퓨터에서 허용을 눌러 주세요",
     "A window is already up on the computer's screen. Allow it there"},
    {"로그인과 패스키의 아이디가 암호 칸의 목록에 떠요. 고르면 plim가 Touch ID로 확인한 뒤 채워요",
     "로그인과 패스키의 아이디를 프로그램이 목록으로 보여 줄 수 있어요. 고르면 plim가 로그인 암호로 확인한 뒤 채워요",
     "Programs can list the accounts of logins and passkeys. Picking one fills after you gave plim your login password"},
    {"목록에 아무것도 올리지 않아요. 암호 칸의 plim 메뉴에서 골라요",
     "목록에 아무것도 올리지 않아요. plim의 창에서 골라요",
     "Nothing goes in the list. Pick in plim's window"},
    {"Mac에서 패스키를 쓸 때 Touch ID에 몇 초 답이 없으면 폰에도 카드가 떠요. 폰의 Face ID로 승인해요",
     "컴퓨터에서 패스키를 쓸 때 암호 창에 몇 초 답이 없으면 폰에도 카드가 떠요. 폰의 Face ID로 승인해요",
     "When a passkey is used on the computer and the window for your password goes unanswered for a few seconds, a card comes up on your phone too. Approve it with the phone's Face ID"},
    {"패스키는 Mac의 Touch ID로만 승인해요", "패스키는 컴퓨터의 로그인 암호로만 승인해요",
     "Passkeys are approved with this computer's login password only"},
    {"승인하면 이 폰의 Face ID를 묻고, Mac의 Touch ID 창은 닫혀요. 하지 않은 일이면 거절해 주세요.",
     "승인하면 이 폰의 Face ID를 묻고, 컴퓨터의 암호 창은 닫혀요. 하지 않은 일이면 거절해 주세요.",
     "Approving asks this phone's Face ID and closes the window for the password on the computer. If you didn't start this, decline."},

    // The vault
    {"이 Mac의 로그인 키체인에만 있어요", "이 컴퓨터에 있는 plim의 키체인에만 있어요", "Only in plim's keychain on this computer"},
    {"이 Mac의 키체인 (app.plim.vault)", "이 컴퓨터에 있는 plim의 키체인", "plim's keychain on this computer"},
    {"iCloud 키체인", "내 기기의 키체인", "Keychain of your devices"},
    {"iCloud 키체인 (이 Apple 계정의 Mac 모두)", "내 기기의 키체인", "Keychain of your devices"},
    {"같은 Apple 계정의 Mac 모두에 있어요. Apple이 종단간 암호화해요. 옮길 때 이 Mac의 값도 복사해요",
     "같은 계정의 컴퓨터 모두에 있어요. 종단간 암호화해요. 옮길 때 이 컴퓨터의 값도 복사해요",
     "On every computer with the same account, end-to-end encrypted. Moving copies this computer's values too"},
    {"같은 Apple 계정의 iPhone이 iCloud 키체인으로 이 금고를 읽어요. iPhone 설정에서 자동 완성에 plim를 켜면 채워요",
     "같은 계정의 iPhone이 이 금고를 읽어요. iPhone 설정에서 자동 완성에 plim를 켜면 채워요",
     "An iPhone on the same account reads this vault. Turn plim on in AutoFill in the iPhone's Settings to fill from it"},
    {"잠기면 에이전트도 사람도 금고 값을 쓰기 전에 Face ID나 Touch ID로 다시 열어요",
     "잠기면 에이전트도 사람도 금고 값을 쓰기 전에 로그인 암호나 폰의 Face ID로 다시 열어요",
     "Once locked, agents and people alike open it again with your login password or the phone's Face ID before a vault value is used"},
    {"Face ID나 Touch ID로 열어요. 열려 있어도 값을 쓸 때마다 물어요",
     "로그인 암호나 폰의 Face ID로 열어요. 열려 있어도 값을 쓸 때마다 물어요",
     "Opens with your login password or the phone's Face ID. Open or not, each use is still asked"},

    // Cards
    {"%@ Mac 보안 창에 비밀 금고의 %@을(를) 넣고 ‘%@’을(를) 누르려고 해요.%@",
     "%@ 보안 창에 비밀 금고의 %@을(를) 넣고 ‘%@’을(를) 누르려고 해요.%@",
     "%@ wants to put %@ from the vault into a security prompt and press ‘%@’.%@"},
    {"%@ Mac 보안 창의 ‘%@’을(를) 누르려고 해요.%@", "%@ 보안 창의 ‘%@’을(를) 누르려고 해요.%@",
     "%@ wants to press ‘%@’ on a security prompt.%@"},
    {"Mac 보안 창 답하기", "보안 창 답하기", "Answer a security prompt"},
    {"Mac 시스템 알림", "시스템 알림", "System alert"},
    {"Mac 보안 확인", "보안 확인", "Security check"},
    {"%@ 맥북이 이 Mac의 에이전트 열쇠를 받으려고 해요. 그 카드에서 이 번호를 골라요: %@",
     "%@ 컴퓨터가 이 컴퓨터의 에이전트 열쇠를 받으려고 해요. 그 카드에서 이 번호를 골라요: %@",
     "%@ wants this computer's agent key. Pick this number on its card: %@"},
    {"'이름 주소'로 써요: 이름은 소문자·숫자·-·_ (macbook), 주소는 그 Mac이 원격 문으로 보여 주는 https://m-….%@예요",
     "'이름 주소'로 써요: 이름은 소문자·숫자·-·_ (laptop), 주소는 그 컴퓨터가 원격 문으로 보여 주는 https://m-….%@예요",
     "Type 'name address': a name in lowercase letters, digits, - or _ (laptop), and the address its remote door shows, https://m-….%@"},

    // Settings
    {"메뉴 막대 항목", "트레이의 plim", "plim in the tray"},
    {"메뉴 막대와 폰에서만 보여요", "트레이와 폰에서만 보여요", "Shows in the tray and on the phone only"},
    {"Finder에서 열기", "폴더 열기", "Open the folder"},
    {"화면 기록", "화면", "The screen"},
    {"손쉬운 사용 (입력)", "프로그램 읽기와 입력", "Reading programs, and input"},
    {"손쉬운 사용", "프로그램 읽기와 입력", "Reading programs, and input"},
    {"시스템 설정 > 개인정보 보호 및 보안 > %@, %@", "%@, %@", "%@, %@"},
    {"%@. 누르면 Mac에 시스템 설정의 이 화면이 열려요. 거기서 plim를 켜 주세요",
     "%@. 컴퓨터의 plim 설정에 무엇이 없는지 나와요", "%@. plim's settings on the computer tell what is missing"},
    {"Mac에서 plim의 화면 기록을 켜 주세요", "plim에는 X11 데스크톱이 있어야 해요. 컴퓨터에서 그렇게 로그인해 주세요",
     "plim needs an X11 desktop. Log in to one on the computer"},
    {"Mac에서 plim의 손쉬운 사용을 켜 주세요", "컴퓨터에 at-spi2-core를 설치하고 다시 로그인해 주세요",
     "Install at-spi2-core on the computer and log in again"},
    {"새 버전이 나오면 여기와 메뉴 막대에 알려요. 지금 업데이트를 누르면 설치해요",
     "새 버전이 나오면 여기와 plim의 패널에 알려요. 지금 업데이트를 누르면 설치해요",
     "Says so here and in plim's panel when one is out. Press Update now to install it"},
    {"plim.app 버전", "plim 버전", "Version of plim"},
    {"받아서 Apple 공증과 서명을 확인한 뒤 설치하고 plim를 다시 시작해요. 몇 초 동안 연결이 끊겨요",
     "받아서 서명을 확인한 뒤 설치하고 plim를 다시 시작해요. 몇 초 동안 연결이 끊겨요",
     "Downloads it, checks its signature, installs it and restarts plim. Connections drop for a few seconds"},
    {"앱은 번들 id를 쉼표로 나눠 적어요 (com.apple.Safari, com.google.Chrome). 비우면 모든 앱이에요",
     "앱은 id를 쉼표로 나눠 적어요 (org.xfce.mousepad, org.chromium.Chromium). 비우면 모든 앱이에요",
     "Write apps as ids split by commas (org.xfce.mousepad, org.chromium.Chromium). Empty means every app"},
    {"메뉴 막대의 코멘트 남기기로 화면의 한 곳을 짚어 남기면, 에이전트가 읽고 여기에 답해요",
     "plim 패널의 코멘트 남기기로 화면의 한 곳을 짚어 남기면, 에이전트가 읽고 여기에 답해요",
     "Point at a part of the screen with Leave a Comment in plim's panel; an agent reads it and answers here"},

    // Set-up
    {"이 창은 닫아도 돼요. 메뉴 막대의 plim에서 다시 열 수 있어요.", "이 창은 닫아도 돼요. plim를 열면 다시 볼 수 있어요.",
     "You can close this window. Open plim again to see it."},
    {"Mac을 켜면 plim가 켜지고, 꺼지면 다시 켜져요.", "로그인하면 plim가 켜지고, 꺼지면 다시 켜져요.",
     "plim starts when you log in, and again if it ends."},
    {"응용 프로그램 폴더로 옮기기", "plim를 제자리로 옮기기", "Move plim to its place"},
    {"옮기지 못했어요: %@. Finder에서 plim를 응용 프로그램 폴더로 끌어 놓은 뒤 거기서 열어 주세요.",
     "옮기지 못했어요: %@.", "Couldn't move it: %@."},
    // clang-format on
};
constinit const std::span<const OwnRow> desktop = desktopRows;

/// The word for the machine in every other text, the longest first: it ends in a vowel, so other particles follow it.
static constexpr Row nounRows[] = {
    {"Mac이에요", "컴퓨터예요"}, {"Mac으로", "컴퓨터로"}, {"Mac이", "컴퓨터가"}, {"Mac은", "컴퓨터는"},
    {"Mac을", "컴퓨터를"},       {"Mac과", "컴퓨터와"},   {"Mac", "컴퓨터"},
};
constinit const Table koreanNouns = nounRows;

}  // namespace PlimWords::Words
