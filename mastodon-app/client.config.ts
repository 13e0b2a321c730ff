import { createHash } from "node:crypto";
import { resolve } from "node:path";
import type { Plugin } from "vite";
import type { SiteFiles } from "../tools/build/site.ts";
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
const EARLY_SCRIPT = "early-requests";

/** The tag of a script that the bundler leaves alone but for the blanks in it. */
const findTag = (page: string, script: string): string | undefined =>
  new RegExp(`<script\\s+src="\\./${script}\\.js"\\s*>`).exec(page)?.[0];

/**
 * The bundler writes the page's script tag anew and forgets that it says which script must have run before. Everything
 * that the page begins with is on its way while it waits for that one, and no script waits for the style sheet.
 */
const scriptOrder: Plugin = {
  name: "script order",
  transformIndexHtml: {
    order: "post",
    handler(page) {
      const first = findTag(page, FIRST_SCRIPT);
      if (!first) return page;
      const modules = page.match(/<link rel="modulepreload"[^>]*>\s*/g) ?? [];
      const [, entry] = /<script type="module"[^>]*src="([^"]+)"/.exec(page) ?? [];
      const [, styles] = /<link rel="stylesheet"[^>]*href="([^"]+)"/.exec(page) ?? [];
      const links = [
        `<link rel="preload" as="script" href="./${FIRST_SCRIPT}.js">`,
        `<link rel="modulepreload" crossorigin href="${entry}">`,
        ...modules.map((link) => link.trim()),
        `<link rel="preload" as="style" crossorigin href="${styles}">`,
      ];
      return modules
        .reduce((rest, link) => rest.replace(link, ""), page)
        .replace(first, () => [...links, first].join("\n    "))
        .replace('<script type="module"', `$& data-after="${FIRST_SCRIPT}"`);
    },
  },
};

/** What asks early needs no request of its own. The page's policy allows this script by its content. */
function putEarlyScriptInPage(files: SiteFiles): void {
  const code = files.get(`/${EARLY_SCRIPT}.js`)?.toString().trim() ?? "";
  const page = files.get("/index.html")?.toString() ?? "";
  const tag = findTag(page, EARLY_SCRIPT);
  // The client would work without it, only later, and nobody would know why.
  if (!tag) throw new Error(`The page has no "${EARLY_SCRIPT}".`);
  const hash = createHash("sha256").update(code).digest("base64");
  const whole = page
    .replace("script-src 'self'", `$& 'sha256-${hash}'`)
    .replace(tag, () => `<script>${code}`);
  files.set("/index.html", Buffer.from(whole));
  files.delete(`/${EARLY_SCRIPT}.js`);
}

/** Leaves out of packages what nobody takes from them. */
const lessOfPackages: Plugin = {
  name: "less of packages",
  enforce: "pre",
  async resolveId(name, importer) {
    if (name === "fast-equals") return resolve(import.meta.dirname, "core/util/packageEquals.ts");
    // Only the stream needs more of the kit than its errors.
    if (name === "masto" && !importer?.endsWith("/streaming.ts"))
      return this.resolve("masto/adapters/errors/index.js", importer);
    return null;
  },
};

/**
 * Chromium compiles a function when it is first called, unless its script begins so. Most of what the page begins with is
 * called at once: that is compiled beside the page, while the rest is on its way.
 */
const compiledEarly: Plugin = {
  name: "compiled early",
  generateBundle: {
    order: "post",
    handler(_, bundle) {
      for (const chunk of Object.values(bundle)) {
        if (chunk.type === "chunk" && ["index", "core", "packages", "base"].includes(chunk.name))
          chunk.code = `//# allFunctionsCalledOnLoad\n${chunk.code}`;
      }
    },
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
          [`${EARLY_SCRIPT}.js`]: "core/start/earlyRequests.ts",
        },
        baseFolder: "core",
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
        plugins: [messages.plugin, scriptOrder, lessOfPackages, compiledEarly],
      },
      options,
    );
    putEarlyScriptInPage(site.files);
    for (const [path, content] of messages.files) site.files.set(`/${path}`, Buffer.from(content));
    return { files: site.files, problems: [...site.problems, ...messages.problems] };
  },

  loadMeasurements: async () => (await import("./bench.ts")).measurements,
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
