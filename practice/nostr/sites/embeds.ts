import { Answer, type Routes } from "../../shared/http.ts";

const page = (body: string) =>
  new Answer(200, `<!doctype html><meta charset="utf-8">${body}`, { "content-type": "text/html" });

/** Plays nothing, and says that it does: a player that is driven by messages between windows. */
const PLAYER = `<style>body{margin:0;height:100vh;display:grid;place-items:center;background:#182126;color:#fff;font:1rem system-ui}button{font:inherit}</style>
<main><button>Play</button> <output>unstarted</output></main>
<script>
const [button, output] = document.querySelectorAll("button, output");
let id, state = -1, muted = new URLSearchParams(location.search).get("mute") === "1";
const tell = (event, info) => id && parent.postMessage(JSON.stringify({ event, id, info }), "*");
function change(next) {
  state = next;
  output.value = { 0: "ended", 1: "playing", 2: "paused", 5: "stopped" }[next] + (muted ? ", muted" : "");
  button.textContent = next === 1 ? "Pause" : "Play";
  tell("onStateChange", next);
  tell("infoDelivery", { playerState: next, muted });
}
const commands = {
  playVideo: () => change(1), pauseVideo: () => change(2), stopVideo: () => change(5),
  mute: () => { muted = true; tell("infoDelivery", { muted }); },
  unMute: () => { muted = false; tell("infoDelivery", { muted }); },
  destroy: () => change(5),
};
button.onclick = () => change(state === 1 ? 2 : 1);
addEventListener("message", ({ data }) => {
  let message;
  try { message = JSON.parse(data); } catch { return; }
  if (message.event === "listening") {
    const isFirst = !id;
    id = message.id;
    if (isFirst) { tell("initialDelivery", { playerState: state, muted }); tell("onReady"); }
  } else if (message.event === "command" && commands[message.func]) commands[message.func]();
});
</script>`;

const POST = `<style>body{margin:0;padding:1rem;font:1rem/1.5 system-ui}body.dark{background:#15202b;color:#fff}</style>
<article><b>Porridge News</b> @porridgenews<p>Local man claims that porridge is soup. Soup declines to comment.</article>
<script>
const query = new URLSearchParams(location.search);
document.body.className = query.get("theme");
const tell = (method, ...params) => parent.postMessage({ "twttr.embed": { method, params, id: query.get("id"), jsonrpc: "2.0" } }, "*");
tell("twttr.private.resize", { height: document.documentElement.offsetHeight + 200, width: 550 });
tell("twttr.private.rendered");
</script>`;

/** Pages in place of the film and microblog services whose posts people embed. */
export function createEmbedRoutes(): Routes {
  return {
    "GET /embed/Tweet.html": () => page(POST),
    // The real one plays only for pages that say who they are.
    "GET /embed/:id": ({ headers }) => page(headers.referer ? PLAYER : "Error 153: no referrer"),
  };
}
