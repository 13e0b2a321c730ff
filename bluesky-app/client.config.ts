import type { BlueskyNetwork } from "../practice/bluesky/index.ts";
import type { ClientDescription } from "../tools/clientDescription.ts";

export const client: ClientDescription<BlueskyNetwork> = {
  name: "bluesky",
  title: "Tavrel",
  networkName: "Bluesky",
  port: 8080,
  practicePort: 2580,
  // Plugins start in a frame of this one page.
  framedPages: ["/plugin-sandbox.html"],
  imports: {
    layers: [
      ["app", /^(app|callback|routes)\.ts$/, /^startup\//],
      ["screens", /^views\//, /^viewContext\.ts$/],
      ["dialogs and handlers", /^(dialogs|interactionHandlers)\//],
      ["notifications", /^notifications\//],
      ["plugins", /^plugins\//],
      ["ui", /^ui\//],
      ["data layer", /^dataLayer\//],
      ["network", /^network\//],
      ["core", /^core\//, /^settings\.ts$/],
    ],
    // The SDK runs inside plugins, the push worker outside of any page.
    apart: /^(plugin-(sdk|examples)\/|notifications\/push\/pushWorker\.ts$)/,
  },

  build: async (options) => (await import("./build/buildSite.ts")).buildSite(options),
  addPracticeFiles: async (files) => (await import("./build/localPlugins.ts")).writeLocalPlugins(files),
  describeAccount: ({ handle, password }) => ({ name: handle, secret: password }),

  async createSignedInStorage({ urls }, { handle, password }) {
    const response = await fetch(`${urls.dataServer}/xrpc/com.atproto.server.createSession`, {
      method: "POST",
      headers: { "content-type": "application/json" },
      body: JSON.stringify({ identifier: handle, password }),
    });
    if (!response.ok)
      throw new Error(`${handle} could not sign in: ${response.status} ${await response.text()}`);
    const session: { accessJwt: string; refreshJwt: string; handle: string } = await response.json();
    return { accessJwt: session.accessJwt, refreshJwt: session.refreshJwt, handle: session.handle };
  },

  loadMeasurements: async () => (await import("./bench.ts")).measurements,
};
