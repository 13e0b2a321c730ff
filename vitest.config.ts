import { playwright } from "@vitest/browser-playwright";
import { defineConfig } from "vitest/config";
import { findChromium } from "./tools/chromium.ts";

const exclude = ["**/node_modules/**", "**/dist/**", "**/.practice/**"];

export default defineConfig({
  test: {
    attachmentsDir: "test-results/attachments",
    projects: [
      {
        test: {
          name: "plain",
          environment: "node",
          include: ["**/*.test.ts"],
          exclude: [...exclude, "**/*.browser.test.ts", "**/*.flow.test.ts"],
        },
      },
      {
        test: {
          name: "browser",
          // Some wait for a second at most, which a busy machine can use up.
          retry: 1,
          include: ["**/*.browser.test.ts"],
          exclude,
          browser: {
            enabled: true,
            headless: true,
            screenshotDirectory: "test-results",
            provider: playwright({ launchOptions: { executablePath: await findChromium() } }),
            instances: [{ browser: "chromium", viewport: { width: 1280, height: 800 } }],
          },
        },
      },
      {
        test: {
          name: "flow",
          environment: "node",
          include: ["{bluesky-app/flows,practice}/**/*.flow.test.ts"],
          exclude,
          globalSetup: "tools/flowSetup.ts",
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
