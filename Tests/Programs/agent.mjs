// An agent's official client. It signs in at a door as connectors do, works there, and measures the way: node agent.mjs URL
// Run it in a folder with the package @modelcontextprotocol/sdk.
import { createRequire } from "node:module";
import net from "node:net";
import tls from "node:tls";
import { pathToFileURL } from "node:url";

const from = createRequire(pathToFileURL(process.cwd() + "/"));
const load = (name) => import(pathToFileURL(from.resolve("@modelcontextprotocol/sdk/" + name)));
const { Client } = await load("client/index.js");
const { StreamableHTTPClientTransport } = await load("client/streamableHttp.js");
const { UnauthorizedError } = await load("client/auth.js");

const door = new URL(process.argv[2]);
const callback = "https://claude.ai/api/mcp/auth_callback";

/** What a browser does until the person has answered: gives the code with which it would return. */
async function signInWithBrowser(address) {
  const asked = await fetch(address, { redirect: "manual" });
  const cookie = asked.headers.get("set-cookie")?.split(";")[0];
  if (asked.status !== 302) throw new Error(`${asked.status}: ${await asked.text()}`);
  const waiting = new URL(asked.headers.get("location"), address);
  for (;;) {
    const page = await fetch(waiting, { redirect: "manual", headers: { cookie } });
    await page.text();
    const next = page.headers.get("location");
    if (next?.startsWith(callback)) return new URL(next).searchParams.get("code");
    if (page.status !== 200) throw new Error(`${page.status} while waiting`);
    await new Promise((done) => setTimeout(done, 200));
  }
}

const kept = {};
let code;
const provider = {
  redirectUrl: callback,
  clientMetadata: { client_name: "agent", redirect_uris: [callback], token_endpoint_auth_method: "none" },
  clientInformation: () => kept.client,
  saveClientInformation: (client) => void (kept.client = client),
  tokens: () => kept.tokens,
  saveTokens: (tokens) => void (kept.tokens = tokens),
  saveCodeVerifier: (verifier) => void (kept.verifier = verifier),
  codeVerifier: () => kept.verifier,
  redirectToAuthorization: async (address) => void (code = await signInWithBrowser(address)),
};

const connected = async () => {
  const client = new Client({ name: "agent", version: "1" });
  const transport = new StreamableHTTPClientTransport(door, { authProvider: provider });
  try {
    await client.connect(transport);
  } catch (problem) {
    if (!(problem instanceof UnauthorizedError)) throw problem;
    await transport.finishAuth(code);
    return connected();
  }
  return client;
};

const client = await connected();
console.log("signed in");
const { tools } = await client.listTools();
console.log(`${tools.length} tools`);
const status = await client.callTool({ name: "status", arguments: {} });
console.log("status", JSON.stringify(status.structuredContent ?? status.content));
await client.close();

/** The time in the middle of many rounds: what is sent until all of the answer is there. */
async function measured(socket, text, length) {
  await new Promise((done) => socket.once(socket instanceof tls.TLSSocket ? "secureConnect" : "connect", done));
  socket.setNoDelay();
  const times = [];
  for (let round = 0; round < 1000; round++) {
    const began = performance.now();
    socket.write(text);
    for (let got = 0; got < length; ) got += (await new Promise((done) => socket.once("data", done))).length;
    times.push(performance.now() - began);
  }
  socket.destroy();
  return times.sort((a, b) => a - b)[500];
}

const body = '{"jsonrpc":"2.0","id":1,"method":"ping"}';
const request = [`POST ${door.pathname} HTTP/1.1`, `Host: ${door.host}`, `Authorization: Bearer ${kept.tokens.access_token}`,
  "Content-Type: application/json", `Content-Length: ${body.length}`, "", body].join("\r\n");
const first = tls.connect(443, door.hostname, { servername: door.hostname });
first.write(request);
const answer = await new Promise((done) => first.once("data", done));
first.destroy();
if (!answer.toString().startsWith("HTTP/1.1 200")) throw new Error(answer.toString());
const ping = await measured(tls.connect(443, door.hostname, { servername: door.hostname }), request, answer.length);
const echo = await measured(net.connect(444, door.hostname), request, request.length);
const holds = ping - echo < 1;
console.log(`ping ${ping.toFixed(2)} ms, an echo of as many bytes ${echo.toFixed(2)} ms${holds ? "" : ": MORE THAN 1 ms BETWEEN THEM"}`);
process.exit(holds ? 0 : 1);
