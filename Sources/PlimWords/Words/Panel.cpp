#include "PlimWords/Words.h"

namespace PlimWords::Words {

/// The panel, the sign of agents at work, and what opens from them: set-up, comments, the first try of the trackpad.
static constexpr Row panelRows[] = {
    // clang-format off
    {"연결된 기기 없음", "No device connected"},
    {"%@대 연결됨", "%@ connected"},
    {"정지", "Paused"},
    {"데스크톱 전체", "Whole desktop"},
    {"보여주는 것: %@", "Showing: %@"},
    {"에이전트 대기", "No agent at work"},
    {"에이전트가 보는 중", "An agent is looking"},
    {"에이전트가 조작 중", "An agent is working"},
    {"에이전트를 멈췄어요", "Agents are stopped"},
    {"멈추기", "Stop"},
    {"다시 허용", "Allow again"},
    {"사람이 마우스, 키보드, 폰을 만지면 %@초 동안 자동으로 멈춰요.",
     "Agents pause for %@ seconds whenever somebody uses the mouse, the keyboard or the phone."},
    {"폰 연결하기…", "Connect a phone…"},
    {"에이전트 탭 창 닫기", "Close the agent's tab"},
    {"코멘트 남기기…", "Leave a Comment…"},
    {"앱 기기 연결…", "Connect an app device…"},
    {"에이전트 기록 보기", "Show the agents' log"},
    {"로그인할 때 켜기로 띄운 호스트만 기록 파일이 있어요", "Only a host that starts at login has a log file"},
    {"설정…", "Settings…"},
    {"plim 끄기", "Quit plim"},
    {"%@ 조작 중 · %@", "%@ is working · %@"},
    {"%@ 보는 중 · %@", "%@ is looking · %@"},
    {"%@가 기다리는 중", "%@ is waiting"},
    {"명령은 Mac을 써도 계속돼요", "Commands go on while you use the Mac"},
    {"Mac을 쓰면 잠깐 멈춰요", "Pauses while you use the Mac"},
    {"읽기만 해요 · 아무것도 바꾸지 않아요", "Only reads · changes nothing"},
    {"Mac을 쓰는 동안 멈췄어요 · %@초 뒤 이어서", "Paused while you use the Mac · goes on in %@ s"},
    {"다시 허용할 때까지 아무것도 하지 않아요", "They do nothing until you allow them again"},

    {"코멘트 남기기", "Leave a Comment"},
    {"에이전트에게 바꿀 점을 한 줄로", "One line for the agent: what should change"},
    {"남기기", "Leave"},
    {"코멘트를 남기지 못했어요: %@", "The comment was not kept: %@"},

    {"이 Mac은 준비됐어요", "This Mac is ready"},
    {"이 Mac을 폰과 에이전트가 쓰려면", "For phones and agents to use this Mac"},
    {"이 창은 닫아도 돼요. 메뉴 막대의 plim에서 다시 열 수 있어요.",
     "You can close this window. Open plim again to see it."},
    {"아래를 차례로 해 주세요.", "Do these in turn."},
    {"없으면 폰에 이 Mac의 화면이 보이지 않아요. X11 데스크톱으로 로그인해 주세요.",
     "Without it phones see nothing of this Mac. Log in to an X11 desktop."},
    {"없으면 폰과 에이전트의 클릭과 입력이 이 Mac에 닿지 않아요. at-spi2-core를 설치하고 다시 로그인해 주세요.",
     "Without it clicks and typing of phones and agents do not reach this Mac. Install at-spi2-core and log in again."},
    {"켜져 있어요. 꺼져도 다시 켜져요.", "It is on, and starts again if it ends."},
    {"Mac을 켜면 plim가 켜지고, 꺼지면 다시 켜져요.", "plim starts when you log in, and again if it ends."},
    {"폰 연결", "Connect a phone"},
    {"폰의 plim 앱으로 QR을 찍어요.", "Scan the QR with the plim app on the phone."},
    {"다른 폰 추가", "Add another"},
    {"QR 보기", "Show QR"},

    {"폰으로\n여기를 눌러 보세요", "Tap here\nwith your phone"},
    {"폰 화면을 한 손가락으로 쓸면 커서가 움직이고, 톡 누르면 클릭돼요.",
     "Slide one finger over the phone to move the pointer. A tap is a click."},
    {"여기", "Here"},
    {"메모 앱을 열어요", "Opens the notes"},
    {"새 메모를 만들어요", "Makes a new note"},
    {"인사를 써요", "Writes a greeting"},
    {"메모 앱을 앞으로 가져와요", "Brings the notes to the front"},
    {"안녕하세요!", "Hello!"},
    {" 이 메모는 plim가 혼자 썼어요.\n\n폰으로 보고 있었다면, 방금 본 그대로 Claude나 ChatGPT도 이 Mac을 쓸 수 있어요. 앱을 열고, 쓰고, 누르고, 정리하고.",
     " plim wrote this note by itself.\n\nIf you were watching on your phone: Claude and ChatGPT can use this Mac just like that. Opening apps, writing, clicking, tidying up."},
    // clang-format on
};
constinit const Table panel = panelRows;

}  // namespace PlimWords::Words
