import { playwright } from "@vitest/browser-playwright";
import { defineConfig, type TestProjectInlineConfiguration } from "vitest/config";
import { findChromium } from "./tools/chromium.ts";

const exclude = ["**/node_modules/**", "**/dist/**", "**/.practice/**"];
const executablePath = await findChromium();
// A package of JSON files, which Node doesn't import by itself.
const server = { deps: { inline: ["@nostrability/schemata"] } };

/** Tests that need a layout, focus or a database, in a real browser; one project a client, each with its own kits. */
function browserProject(
  name: string,
  folder: string,
  more: TestProjectInlineConfiguration = {},
): TestProjectInlineConfiguration {
  return {
    ...more,
    test: {
      ...more.test,
      name,
      // Some wait for a second at most, which a busy machine can use up.
      retry: 1,
      include: [`${folder}/**/*.browser.test.{ts,tsx}`],
      exclude,
      browser: {
        enabled: true,
        headless: true,
        screenshotDirectory: "test-results",
        provider: playwright({ launchOptions: { executablePath } }),
        instances: [{ browser: "chromium", viewport: { width: 1280, height: 800 } }],
      },
    },
  };
}

export default defineConfig({
  test: {
    attachmentsDir: "test-results/attachments",
    projects: [
      {
        test: {
          name: "plain",
          environment: "node",
          include: ["**/*.test.{ts,tsx}"],
          exclude: [...exclude, "**/*.browser.test.{ts,tsx}", "**/*.flow.test.ts"],
          server,
        },
      },
      browserProject("browser", "bluesky-app"),
      browserProject("mastodon browser", "mastodon-app", {
        oxc: { jsx: { runtime: "automatic", importSource: "preact" } },
        resolve: {
          alias: {
            react: "preact/compat",
            "react-dom": "preact/compat",
            "react/jsx-runtime": "preact/jsx-runtime",
          },
          dedupe: ["preact"],
        },
        // A kit found while tests run reloads them, and Preact is then there twice.
        optimizeDeps: { entries: ["mastodon-app/**/*.{ts,tsx}"], include: ["preact/jsx-dev-runtime"] },
      }),
      // Relays run beside the browser.
      browserProject("nostr browser", "nostr-app", {
        // Found only while a test runs, these would make Vite load the page anew, and the test fail.
        optimizeDeps: {
          include: ["vitest-browser-react", "react/jsx-dev-runtime", "radix-ui", "lucide-react"],
        },
        test: { globalSetup: "practice/nostr/browserSetup.ts" },
      }),
      {
        test: {
          name: "flow",
          environment: "node",
          include: ["{bluesky-app/flows,practice}/**/*.flow.test.ts"],
          exclude,
          globalSetup: "tools/flowSetup.ts",
          server,
          testTimeout: 60_000,
          hookTimeout: 60_000,
          retry: 1,
          // A page may take its time while many run side by side.
          expect: { poll: { timeout: 10_000 } },
          maxWorkers: 4,
        },
      },
    ],
  },
});
