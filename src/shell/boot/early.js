// Stands in the page itself: asks the server's first questions while the scripts are on their way.
const earlyAnswers = {};
globalThis.earlyCookies = document.cookie;
const ask = (path, headers = {}) => {
  const answer = fetch(`${path}?cp=${Math.random()}`, { headers: { Accept: "text/ini", ...headers } }).then(
    async (reply) => ({ status: reply.status, header: (name) => reply.headers.get(name), text: await reply.text() }),
    () => ({ status: 0, header: () => null, text: "" }),
  );
  earlyAnswers[path] = answer;
  return answer;
};
const valueIn = (reply, name) => new RegExp(`^${name}:\\w+=(.*)`, "m").exec(reply.text)?.[1].trim();
const file = (path, version) => {
  earlyAnswers[path] = fetch(`${path}?ver=${version}`).then(
    async (reply) => ({ status: reply.status, header: () => null, text: await reply.text() }),
    () => ({ status: 0, header: () => null, text: "" }),
  );
};
globalThis.earlyAnswers = earlyAnswers;
