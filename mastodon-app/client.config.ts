import { resolve } from "node:path";
import type { Plugin } from "vite";
import type { ClientDescription } from "../tools/clientDescription.ts";
import { type Settings, settings } from "./settings.ts";

/** What this description needs of the practice network. */
interface MastodonNetwork {
  settings: Settings;
  accounts: {
    name: string;
    /** As the login page takes it, such as "first.localhost:2600". */
    server: string;
    password: string;
    accessToken: string;
  }[];
  urls: Record<string, string>;
}

const FIRST_SCRIPT = "orv-thread-augment";

/** The bundler writes the page's script tag anew and forgets that it says which script must have run before. */
const scriptOrder: Plugin = {
  name: "script order",
  transformIndexHtml: {
    order: "post",
    handler: (page) =>
      page.includes(`${FIRST_SCRIPT}.js`)
        ? page.replace('<script type="module"', `$& data-after="${FIRST_SCRIPT}"`)
        : page,
  },
};

const LOOPBACK = "http://localhost:* http://*.localhost:*";

export const client: ClientDescription<MastodonNetwork> = {
  name: "mastodon",
  title: "Mirelo",
  networkName: "Mastodon",
  port: 8081,
  practicePort: 2600,
  imports: {
    layers: [
      ["app", /^(main|composePage)\.tsx$/, /^core\/kit\/kitPage\//],
      ["compose", /^compose\//],
      ["reading", /^reading\//],
      ["core's screens and services", /^core\/(accounts|login|notifications|settings|shell|start)\//],
      ["kit", /^core\/kit\//],
      ["content", /^core\/content\//],
      ["state and links", /^core\/(state|links)\//],
      ["api", /^core\/api\//],
      ["i18n", /^core\/i18n\//],
      ["storage", /^core\/storage\//],
      ["util", /^core\/util\//],
      ["settings, texts and styles", /^settings\.ts$/, /^(locales|styles)\//],
    ],
    // The worker runs outside of the client's pages.
    apart: /^(serviceWorker|threadAugment)\.ts$|^worker\/|^locales\/build\//,
  },
  vite: {
    oxc: { jsx: { runtime: "automatic", importSource: "preact" } },
    resolve: {
      alias: {
        react: "preact/compat",
        "react-dom": "preact/compat",
        "react/jsx-runtime": "preact/jsx-runtime",
      },
      dedupe: ["preact"],
    },
    optimizeDeps: { include: ["preact/jsx-dev-runtime"] },
  },

  async build(options) {
    const [{ buildViteSite }, { buildMessages }] = await Promise.all([
      import("../tools/build/viteSite.ts"),
      import("./locales/build/buildMessages.ts"),
    ]);
    const folder = import.meta.dirname;
    const messages = await buildMessages(folder);
    const site = await buildViteSite(
      {
        folder,
        pages: {
          index: "index.html",
          composePage: "compose/index.html",
        },
        scripts: {
          "serviceWorker.js": "serviceWorker.ts",
          [`${FIRST_SCRIPT}.js`]: "threadAugment.ts",
        },
        isRelocatable: true,
        settings: { path: resolve(folder, "settings.ts"), exportName: "settings", values: settings },
        getPolicy: ({ MIRELO_PRACTICE }) => {
          const servers = `https: ${MIRELO_PRACTICE ? LOOPBACK : ""}`.trim();
          return {
            "default-src": "'self'",
            "style-src": "'self' 'unsafe-inline'",
            "img-src": `'self' data: blob: ${servers}`,
            "media-src": `'self' data: blob: ${servers}`,
            "font-src": "'self' data:",
            "connect-src": "* data: blob:",
            "worker-src": "'self' blob:",
            "frame-src": servers,
            "object-src": "'none'",
            "base-uri": "'none'",
          };
        },
        vite: client.vite,
        plugins: [messages.plugin, scriptOrder],
      },
      options,
    );
    for (const [path, content] of messages.files) site.files.set(`/${path}`, Buffer.from(content));
    return { files: site.files, problems: [...site.problems, ...messages.problems] };
  },

  measure: async (bench) => (await import("./bench.ts")).measureClient(bench),
  describeAccount: ({ name, server, password }) => ({ name, secret: `${password}, on ${server}` }),

  async createSignedInStorage(_network, { server, accessToken }) {
    const [{ createRestAPIClient }, { resolveLocalhostNames }] = await Promise.all([
      import("masto"),
      import("../practice/shared/localhostNames.ts"),
    ]);
    resolveLocalhostNames();
    const info = await createRestAPIClient({
      url: `http://${server}`,
      accessToken,
    }).v1.accounts.verifyCredentials();
    const account = { info, instanceURL: server, accessToken, createdAt: Date.now() };
    return { accounts: JSON.stringify([account]), instanceURL: server };
  },
};
