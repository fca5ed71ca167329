// Runs as a part of each https page, never in a frame: a passkey of the vault signs in where the page asks for one, and
// the browser goes on by itself where the vault has none or the person would not use it.
(() => {
  const container = navigator.credentials;
  if (!container || !window.PublicKeyCredential) return;
  const own = CredentialsContainer.prototype.get;

  const text = (buffer) => {
    const bytes = ArrayBuffer.isView(buffer)
      ? new Uint8Array(buffer.buffer, buffer.byteOffset, buffer.byteLength)
      : new Uint8Array(buffer);
    return btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join(""))
      .replaceAll("+", "-").replaceAll("/", "_").replaceAll("=", "");
  };
  const buffer = (text) =>
    Uint8Array.from(atob(text.replaceAll("-", "+").replaceAll("_", "/")), (sign) => sign.charCodeAt(0)).buffer;

  /// What the vault answers; null when the page takes its question back.
  const ask = (question, signal) => new Promise((resolve) => {
    const channel = new MessageChannel();
    channel.port1.onmessage = (event) => resolve(event.data);
    signal?.addEventListener("abort", () => {
      channel.port1.postMessage("stop");
      resolve(null);
    }, {once: true});
    window.postMessage({plimPasskey: question}, "*", [channel.port2]);
  });

  const fields = (prototype, values) =>
    Object.create(prototype, Object.fromEntries(
      Object.entries(values).map(([name, value]) => [name, {value, enumerable: true}])));

  const credential = (answer) => {
    const response = {
      clientDataJSON: buffer(answer.clientData),
      authenticatorData: buffer(answer.authenticatorData),
      signature: buffer(answer.signature),
      userHandle: answer.userHandle ? buffer(answer.userHandle) : null,
    };
    return fields(PublicKeyCredential.prototype, {
      id: answer.credential,
      rawId: buffer(answer.credential),
      type: "public-key",
      authenticatorAttachment: "platform",
      response: fields(AuthenticatorAssertionResponse.prototype, response),
      getClientExtensionResults: () => ({}),
      toJSON: () => ({
        id: answer.credential,
        rawId: answer.credential,
        type: "public-key",
        authenticatorAttachment: "platform",
        clientExtensionResults: {},
        response: {
          clientDataJSON: answer.clientData,
          authenticatorData: answer.authenticatorData,
          signature: answer.signature,
          userHandle: answer.userHandle || undefined,
        },
      }),
    });
  };

  /// The person may pick one in the page's fields, of the vault's or of the browser's.
  async function getInFields(container, options, question) {
    const over = new AbortController(), {signal} = options;
    signal?.addEventListener("abort", () => over.abort(signal.reason), {once: true});
    const vaults = ask(question, over.signal).then((answer) => answer ? credential(answer) : new Promise(() => {}));
    try {
      return await Promise.race([vaults, own.call(container, {...options, signal: over.signal})]);
    } finally {
      over.abort();
    }
  }

  CredentialsContainer.prototype.get = async function get(options) {
    const wanted = options?.publicKey;
    if (!wanted || options.signal?.aborted || options.mediation === "silent") return own.call(this, options);
    let answer = null;
    try {
      const inFields = options.mediation === "conditional", question = {
        kind: "get",
        rpId: wanted.rpId ?? location.hostname,
        challenge: text(wanted.challenge),
        allow: (wanted.allowCredentials ?? []).map((each) => text(each.id)),
        inFields,
      };
      if (inFields) return getInFields(this, options, question);
      answer = await ask(question, options.signal);
    } catch {
      // The browser says what is wrong with the question.
    }
    return answer?.credential ? credential(answer) : own.call(this, options);
  };
})();
