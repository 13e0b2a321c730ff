import { setNostrWasm } from "nostr-tools/wasm";
import { initNostrWasm } from "nostr-wasm";

// Five times as fast as plain JavaScript; whoever imports from here can sign at once.
setNostrWasm(await initNostrWasm());

export { finalizeEvent, generateSecretKey, getPublicKey, verifyEvent } from "nostr-tools/wasm";
