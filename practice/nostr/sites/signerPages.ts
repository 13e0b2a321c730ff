import { Answer, type Routes } from "../../shared/http.ts";
import type { Addresses } from "../addresses.ts";
import type { PracticeRelay } from "../relays/relay.ts";
import type { RemoteSigner } from "../services/remoteSigner.ts";

export const SIGNER_RELAY = "workshop";

const BUTTON = '<form method="post"><button>Allow this client to sign</button></form>';

/** The signer app: where a connection is allowed, and where a client's own address is typed in or scanned. */
export function createSignerRoutes(
  addresses: Addresses,
  signers: Map<string, RemoteSigner>,
  getRelay: (name: string) => PracticeRelay,
): Routes {
  const relayUrls = [addresses.getRelayUrl(SIGNER_RELAY)];
  const agree = (id: string) => [...signers.values()].some((signer) => signer.agree(id));
  const connect = (account: string, uri: string) => {
    const signer = signers.get(account);
    const url = URL.canParse(uri) ? new URL(uri) : undefined;
    const secret = url?.searchParams.get("secret");
    if (!signer || url?.protocol !== "nostrconnect:" || !secret)
      return new Answer(400, "No such account, or no such address");
    const names = url.searchParams
      .getAll("relay")
      .flatMap((relay) => /\/\/([\w-]+)\.localhost:/.exec(relay)?.[1] ?? []);
    signer.connectTo(url.host || url.pathname.replace(/^\/+/, ""), secret, names.map(getRelay));
    return Answer.page("Connected", `<p>The client may sign as ${account} now.</p>`);
  };
  return {
    "GET /.well-known/nostr.json"({ query }) {
      const name = query.get("name") ?? "";
      const signer = signers.get(name);
      if (!signer) return { names: {} };
      return { names: { [name]: signer.pubkey }, nip46: { [signer.pubkey]: relayUrls } };
    },
    "GET /allow/:id": () => Answer.page("Practice signer", BUTTON),
    "POST /allow/:id": ({ params }) =>
      agree(params.id ?? "")
        ? Answer.page("Allowed", "<p>You can close this page.</p>")
        : new Answer(404, "Too late"),
    "GET /": () => {
      const options = [...signers.keys()].map((name) => `<option>${name}</option>`).join("");
      const fields = `<p><label>Account <select name="account">${options}</select></label><p><label>Address that the client shows <input name="uri" required></label>`;
      return Answer.page(
        "Practice signer",
        `<form method="post" action="/connect">${fields}<p><button>Connect</button></form>`,
      );
    },
    async "POST /connect"({ readBytes }) {
      const form = new URLSearchParams((await readBytes()).toString("utf8"));
      return connect(form.get("account") ?? "", form.get("uri") ?? "");
    },
  };
}
