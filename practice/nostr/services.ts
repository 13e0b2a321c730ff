/*
 * Builds the web sites and key services that surround the practice relays, and sends each call to
 * the site it names. The constructor creates the shared state first: one ledger for payments, one
 * media store, the remote signers, the wallet and the key custody. It then hands these to the
 * route makers, so that a bill made on one site can be known on another. Each site gets its own
 * router, and a call that no site answers falls through to the name routes.
 */
import { type Call, createRouter, type Routes } from "../shared/http.ts";
import type { Addresses } from "./addresses.ts";
import { Ledger } from "./lightning/ledger.ts";
import { MediaStore } from "./media/mediaStore.ts";
import type { PracticeRelay } from "./relays/relay.ts";
import { KeyCustody } from "./services/custody/custody.ts";
import { RemoteSigner } from "./services/remoteSigner.ts";
import { Wallet } from "./services/wallet.ts";
import { createKey } from "./signing.ts";
import { createCentralRoutes, createOperatorRoutes } from "./sites/custodyPages.ts";
import { createEmbedRoutes } from "./sites/embeds.ts";
import { createFileHostRoutes, FILE_HOSTS } from "./sites/fileHosts.ts";
import { createGifRoutes } from "./sites/gifs.ts";
import { createLightningRoutes } from "./sites/lightningAddresses.ts";
import { createMakerRoutes } from "./sites/makers.ts";
import { createFileRoutes, createMediaRoutes, MEDIA_SERVERS } from "./sites/mediaServers.ts";
import { createNameRoutes } from "./sites/names.ts";
import { createPortraitRoutes } from "./sites/portraits.ts";
import { createPreviewRoutes } from "./sites/previews.ts";
import { createSignerRoutes, SIGNER_RELAY } from "./sites/signerPages.ts";
import { createLibreTranslateRoutes, createTranslationRoutes } from "./sites/translation.ts";
import { createTrustRoutes } from "./sites/trust.ts";
import { createVaultRoutes } from "./sites/vault.ts";

/** Whose keys a remote signer holds, too; one of them wants to be asked each time. */
const SIGNING_FOR = ["juno", "edda", "teo"];
const ALWAYS_ASKS = "teo";
/**
 * The seeded key is split into as many shards as there are names here, so the list must stay at
 * least as long as the threshold given to seed().
 */
export const OPERATORS = ["oak", "elm", "ash", "yew", "fir"];
/** Who can sign in at the key-custody service: one with an account from before, two without. */
export const EMAILS = { ivo: "ivo@mail.example", juno: "juno@mail.example", nobody: "new@mail.example" };

/** Everything around the relays, by host name. */
export class PracticeServices {
  readonly media = new MediaStore();
  readonly signers: Map<string, RemoteSigner>;
  readonly wallet: Wallet;
  readonly custody: KeyCustody;
  /**
   * Set at the very end of the constructor, once all routers exist.
   */
  readonly #answer: (call: Call) => unknown;

  constructor(addresses: Addresses, getRelay: (name: string) => PracticeRelay) {
    const ledger = new Ledger();
    const workshop = getRelay(SIGNER_RELAY);
    // Takes only the site, so that OPERATORS.map can pass it an index as well without effect, and
    // keeps addresses as the receiver.
    const getOrigin = (site: string) => addresses.getOrigin(site);
    this.wallet = new Wallet(ledger, workshop, addresses.getRelayUrl(SIGNER_RELAY));
    this.signers = new Map(SIGNING_FOR.map((name) => [name, this.#createSigner(name, addresses)]));
    // All signers listen on the same relay; each one picks out the requests tagged with its own
    // pubkey.
    for (const signer of this.signers.values()) signer.serve(workshop);
    // The operators' origins become the keys under which custody files their shards, so they have
    // to match the origins that shards are later stored and read by.
    this.custody = new KeyCustody(getOrigin("central"), OPERATORS.map(getOrigin), getRelay("central"));
    // Any three of the five operators' shards are enough to sign for this account.
    this.custody.seed(EMAILS.ivo, createKey("ivo"), 3);

    const emails = Object.values(EMAILS);
    const lightning = createLightningRoutes(addresses, ledger, getRelay);
    const files = createFileRoutes(this.media);
    // In these merges a later set of routes wins where two share a key.
    const mediaServer = { ...createPortraitRoutes(), ...createMediaRoutes(addresses, this.media), ...files };
    const fileHost = { ...createFileHostRoutes(addresses, this.media), ...files };
    // Gives every listed name the same routes object, so sites of one sort behave alike and share
    // what the routes close over.
    const forAll = (names: string[], routes: Routes) =>
      Object.fromEntries(names.map((name) => [name, routes]));
    const sites: Record<string, Routes> = {
      ...forAll(Object.keys(MEDIA_SERVERS), mediaServer),
      ...forAll(FILE_HOSTS, fileHost),
      ...forAll(OPERATORS, createOperatorRoutes(this.custody, emails, getOrigin)),
      central: createCentralRoutes(this.custody, emails),
      signer: createSignerRoutes(addresses, this.signers, getRelay),
      purse: lightning,
      vault: { ...lightning, ...createVaultRoutes(addresses, this.wallet) },
      people: createTrustRoutes(getRelay("harbour")),
      api: createTranslationRoutes(addresses, ledger),
      translate: createLibreTranslateRoutes(),
      gifs: createGifRoutes(addresses),
      previews: createPreviewRoutes(addresses),
      embeds: createEmbedRoutes(),
      corvane: createMakerRoutes(addresses),
    };
    // Built once here rather than at each call; the keys of sites must equal the site names that
    // calls carry.
    const routers = new Map(Object.entries(sites).map(([name, routes]) => [name, createRouter(routes)]));
    const answerForAll = createRouter(createNameRoutes());
    // The name routes answer in two cases: the site has no router, or its router gives null or
    // undefined. An answer such as an empty string or 0 still counts as an answer.
    this.#answer = async (call) => (await routers.get(call.site)?.(call)) ?? answerForAll(call);
  }

  /**
   * The signer talks with a key of its own, separate from the account's key, so its pubkey differs
   * from the person's.
   */
  #createSigner(name: string, addresses: Addresses): RemoteSigner {
    return new RemoteSigner({
      signerKey: createKey(`signer of ${name}`),
      // Called by the signer at each request that needs the account, not when the signer is built.
      getAccountKey: () => createKey(name),
      secret: `${name}-may-enter`,
      // The id names the waiting connection; agree() of the same signer takes it to let the client
      // in.
      getConsentUrl: (id) => `${addresses.getOrigin("signer")}/allow/${id}`,
      alwaysAsks: name === ALWAYS_ASKS,
    });
  }

  /** The address by which a client reaches somebody's remote signer. */
  getBunkerUrl(name: string, addresses: Addresses): string | undefined {
    // Somebody without a signer gives undefined here, and so no address at the end.
    const signer = this.signers.get(name);
    // The secret has to be spelled as in #createSigner, or the signer turns the client away.
    const query = new URLSearchParams({
      relay: addresses.getRelayUrl(SIGNER_RELAY),
      secret: `${name}-may-enter`,
    });
    return signer && `bunker://${signer.pubkey}?${query}`;
  }

  /**
   * An arrow property keeps its receiver when it is handed on as a plain function.
   */
  answer = (call: Call): unknown => this.#answer(call);
}
