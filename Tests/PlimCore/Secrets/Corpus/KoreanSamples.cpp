#include "Corpus.h"

std::span<const Sample> koreanSamples() {
  static constexpr Sample samples[] = {
      {"korean", R"(안녕하세요, 김하늘입니다.

새 서버 계정이 준비됐어요. 아이디는 haneul이고 비밀번호는 «Namu7Gang!»입니다.
첫 로그인 뒤에 비밀번호를 꼭 바꿔 주세요. 비밀번호는 12자 이상이어야 해요.

회의는 2025년 3월 4일 오후 2시 30분, 4711호실이에요. 참석자는 12명이고 비용은 4711원이에요.
문의: 02-1234-5678, haneul@example.com
)"},
      {"korean", R"(- 창 "로그인 · 예제 은행" [s2.e1]
  - 입력 칸 "아이디" 값: haneul [s2.e4]
  - 입력 칸 "비밀번호" [s2.e5]
  - 버튼 "로그인" [s2.e6]
  - 링크 "비밀번호 찾기" [s2.e7]
  - 글 "비밀번호를 5번 틀리면 계정이 잠겨요. 토큰이 만료되면 다시 로그인해 주세요."
  - 글 "거래 번호 20250304-‹*digits:10›, 승인 번호 ‹*digits:8›"
)"},
      {"korean", R"([10:12] 하늘: 와이파이 비번: «dolphin-2025»
[10:12] 바다: 고마워요! 문 비밀번호도 알려 줄 수 있어요?
[10:13] 하늘: «정원의돌멩이7»이에요. 다른 데 적지 마세요 ㅎㅎ
[10:14] 바다: 넵. API 토큰은 «*letters:40» 맞죠?
[10:15] 하늘: 네 맞아요. 커밋은 ‹*hex:40› 이걸로 배포했어요
[10:16] 바다: 주문 번호 2025030412345678 확인 부탁드려요
)"},
      {"korean", R"(# 배포 안내

1. 저장소를 받아요: git clone https://git.example.com/team/shop.git
2. `.env` 파일에 DB_PASSWORD와 API_TOKEN을 넣어요. 값은 금고에 있어요.
3. `npm run build:production --workspace=shop-frontend-2025` 를 실행해요.

암호: 담당자에게 물어보세요
암호는 영문과 숫자를 섞어 12자 이상으로 정해요. 토큰은 90일마다 바뀌어요.
)"},
      {"korean",
       R"({"message":"로그인에 실패했어요. 비밀번호를 확인해 주세요.","code":"AUTH-4011","traceId":"‹*hex:32›"}
{"message":"결제 완료","orderId":"ORD-20250304-‹*digits:8›","amount":47110,"password":"«bada*Hanul3»"}
)"},
  };
  return samples;
}
