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
    // clang-format on
};
constinit const Table panel = panelRows;

}  // namespace PlimWords::Words
