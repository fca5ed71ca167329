const korean = navigator.language.startsWith("ko");

chrome.runtime.sendMessage({list: true}).then((tabs) => {
  document.querySelector("#note").textContent = tabs.length
    ? korean ? "에이전트의 탭이에요. 누르면 여기에도 열려요" : "Your agents' tabs. Press one to open it here too"
    : korean ? "에이전트가 연 탭이 없어요" : "Your agents have no tabs open";
  for (const {id, url, who} of tabs) {
    const button = document.createElement("button");
    const small = document.createElement("small");
    button.textContent = url;
    small.textContent = who ?? "";
    button.append(small);
    button.onclick = () => chrome.runtime.sendMessage({open: id}).then(close, close);
    document.querySelector("main").append(button);
  }
});
