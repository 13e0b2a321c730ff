import { createRequire } from "node:module";
import { resolve } from "node:path";
import type { NostrNetwork } from "../practice/nostr/index.ts";
import type { ClientDescription } from "../tools/clientDescription.ts";
import { config } from "./services/config.ts";

export const client: ClientDescription<NostrNetwork> = {
  name: "nostr",
  title: "Corvane",
  networkName: "Nostr",
  port: 8082,
  practicePort: 2620,
  imports: {
    layers: [
      ["app", /^main\.tsx?$/],
      ["shell", /^shell\//],
      ["pages", /^pages\//],
      ["dms", /^dms\//],
      ["compose", /^compose\//],
      ["feeds", /^feeds\//],
      ["notes", /^notes\//],
      ["accounts", /^accounts\//],
      ["ui", /^ui\//],
      ["providers", /^providers\//],
      ["services", /^services\//],
      ["i18n", /^i18n\//],
    ],
  },
  vite: {
    resolve: {
      // Another kit brings older versions along, which would come once more each. Not so "@scure/base": with the newer one
      // Lightning invoices whose text isn't whole can't be read.
      dedupe: ["@noble/curves", "@noble/hashes"],
      alias: [
        {
          // For browsers the package has code that only pages can run, and the worker for long texts would end.
          find: "decode-named-character-reference",
          replacement: createRequire(import.meta.url).resolve("decode-named-character-reference"),
        },
        {
          find: /^react-remove-scroll-bar$/,
          replacement: resolve(import.meta.dirname, "ui/overlays/RemoveScrollBar.ts"),
        },
      ],
    },
    // Kits that only tests and compiled elements import.
    optimizeDeps: {
      include: [
        "vitest-browser-react",
        "react/jsx-dev-runtime",
        "react-dom/client",
        "dayjs",
        "@nostrability/schemata",
        "ajv",
        "embla-carousel-wheel-gestures",
        "ajv-formats",
      ],
    },
  },
  browserTestSetup: "./practice/nostr/browserSetup.ts",

  async build(options) {
    const { buildViteSite } = await import("../tools/build/viteSite.ts");
    const { directImports } = await import("../tools/build/directImports.ts");
    const { inlineScript } = await import("../tools/build/inlineScript.ts");
    const folder = import.meta.dirname;
    const { defaultRelayUrls, isPractice } = { ...config, ...options.settings };
    return buildViteSite(
      {
        folder,
        pages: { index: "index.html" },
        isRelocatable: false,
        vite: client.vite,
        plugins: [
          directImports(["radix-ui", "lucide-react"]),
          inlineScript({
            path: resolve(folder, "shell/start/showStartFailure.ts"),
            exportName: "watchStart",
          }),
          inlineScript({
            path: resolve(folder, "services/relays/sockets/earlyQuestions.ts"),
            exportName: "askEarly",
            facts: { defaultRelayUrls, isPractice },
          }),
          inlineScript({
            path: resolve(folder, "services/lastScreen/showLastScreen.ts"),
            exportName: "showLastScreen",
          }),
          // The last one comes first in the page: the others read whose tab it is.
          inlineScript({
            path: resolve(folder, "services/settings/tabCopy.ts"),
            exportName: "takeUpTab",
          }),
        ],
        preloadedPart: "shell/start/startApplication.tsx",
        laterParts: [
          "ui/menus/HoverCardPanel.tsx",
          "ui/menus/MenuPanel.tsx",
          "ui/menus/PopoverPanel.tsx",
          "ui/overlays/AlertDialogPanel.tsx",
          "ui/overlays/DialogPanel.tsx",
          "ui/overlays/DrawerPanel.tsx",
        ],
        settings: { path: resolve(folder, "services/config.ts"), exportName: "config", values: config },
        getPolicy: ({ youtubeEmbedOrigin, xEmbedOrigin }) => ({
          "default-src": "'self'",
          "base-uri": "'none'",
          "object-src": "'none'",
          "script-src-attr": "'none'",
          "script-src": "'self' 'wasm-unsafe-eval'",
          "style-src": "'self' 'unsafe-inline'",
          "img-src": "'self' data: blob: https: http:",
          "media-src": "'self' data: blob: https: http:",
          "connect-src": "'self' data: blob: https: http: wss: ws:",
          "frame-src": `http://localhost:* http://127.0.0.1:* ${youtubeEmbedOrigin} https://www.youtube-nocookie.com ${xEmbedOrigin}`,
          "font-src": "'self' data:",
          "worker-src": "'self' blob:",
          "manifest-src": "'self'",
          "form-action": "'self'",
        }),
      },
      options,
    );
  },

  loadMeasurements: async () => (await import("./bench.ts")).measurements,
  describeAccount: ({ name, nsec }) => ({ name, secret: nsec }),

  // The client takes a key that it finds here into its encrypted store.
  async createSignedInStorage(_network, { pubkey, npub, nsec }) {
    const account = { pubkey, npub, nsec, signerType: "nsec" };
    return { accounts: JSON.stringify([account]), currentAccount: JSON.stringify(account) };
  },
};
