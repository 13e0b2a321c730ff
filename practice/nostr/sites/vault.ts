import { randomInt } from "node:crypto";
import { Answer, type Routes } from "../../shared/http.ts";
import type { Addresses } from "../addresses.ts";
import type { Wallet } from "../services/wallet.ts";

/** An outside vault for sats: it hands out a code once, and exchanges it for a wallet connection. */
export function createVaultRoutes(addresses: Addresses, wallet: Wallet): Routes {
  const codes = new Set<string>();
  return {
    "GET /create-account": () =>
      Answer.page("Practice vault", "<p>You have a vault now. It holds practice sats only."),
    "GET /nostr_onboarding_auth_token/get_token"() {
      const code = String(randomInt(100_000, 1_000_000));
      codes.add(code);
      return Answer.page("Your code", `<p>It works once: <output>${code}</output>`);
    },
    async "POST /nostr_onboarding_auth_token/post_for_secrets"({ site, readJson }) {
      const { secret_code } = await readJson();
      if (!codes.delete(String(secret_code))) return new Answer(403, "This code is wrong or has been used");
      const address = `juno@${addresses.getDomain(site)}`;
      return { nwc_uri: wallet.connect("vault", address), lightning_address: address };
    },
  };
}
