import { dmService, encryptionKeyService } from "../services.ts";

function start(pubkey: string, run: typeof dmService.init): void {
  const keypair = encryptionKeyService.getEncryptionKeypair(pubkey);
  if (!keypair) return;
  run(pubkey, keypair).catch((error: unknown) => console.error("Failed to initialize DM service:", error));
}

/** Starts the engine, unless it runs, with the key that the device has. Nobody waits for it. */
export const startEngine = (pubkey: string): void => start(pubkey, dmService.init);

/** After a change of the key. */
export const restartEngine = (pubkey: string): void => start(pubkey, dmService.reinitWith);
