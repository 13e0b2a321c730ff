import { playwright } from "@vitest/browser-playwright";
import { defineConfig, type TestProjectInlineConfiguration } from "vitest/config";
import { findChromium, LAUNCH_OPTIONS } from "./tools/chromium.ts";
import type { ClientDescription } from "./tools/clientDescription.ts";
import { clients, getProjectName } from "./tools/clients.ts";
import { choosePackageCache } from "./tools/packageCache.ts";
import { PATIENCE_MS, TEST_PATIENCE_MS } from "./tools/patience.ts";
import { TestReporter } from "./tools/test/testReporter.ts";

const exclude = ["**/node_modules/**", "**/dist/**", "**/.practice/**"];
const executablePath = await findChromium();
// A package of JSON files, which Node doesn't import by itself.
const server = { deps: { inline: ["@nostrability/schemata"] } };

const patience = {
  testTimeout: TEST_PATIENCE_MS,
  hookTimeout: TEST_PATIENCE_MS,
  expect: { poll: { timeout: PATIENCE_MS } },
  setupFiles: "./tools/patientTests.ts",
  provide: { patienceMs: PATIENCE_MS },
};

/** Tests that need a layout, focus or a database, in a real browser. */
function createBrowserProject(client: ClientDescription): TestProjectInlineConfiguration {
  const { name, vite, browserTestSetup } = client;
  return {
    ...vite,
    cacheDir: choosePackageCache(name),
    test: {
      name: getProjectName(client, "browser"),
      ...patience,
      setupFiles: [
        patience.setupFiles,
        "./tools/emptyStorage.ts",
        "./tools/steadyFrame.ts",
        "./tools/restingMouse.ts",
      ],
      retry: 2,
      // Each page loads the whole client anew. Vitest follows no such number from the command line here.
      maxWorkers: 3,
      include: [`${name}-app/**/*.browser.test.{ts,tsx}`],
      exclude,
      ...(browserTestSetup && { globalSetup: browserTestSetup }),
      browser: {
        enabled: true,
        headless: true,
        screenshotDirectory: "test-results",
        provider: playwright({
          launchOptions: { ...LAUNCH_OPTIONS, executablePath },
          // Otherwise a press that can't come waits as long as its test may take.
          actionTimeout: PATIENCE_MS,
        }),
        instances: [{ browser: "chromium", viewport: { width: 1280, height: 800 } }],
      },
    },
  };
}

/** Whole roads through a built client, with a practice network behind it. */
function createFlowProject(client: ClientDescription): TestProjectInlineConfiguration {
  return {
    test: {
      name: getProjectName(client, "flow"),
      environment: "node",
      include: [`{${client.name}-app/flows,practice/${client.name}}/**/*.flow.test.ts`],
      exclude,
      globalSetup: "./tools/flowSetup.ts",
      ...patience,
      provide: { ...patience.provide, clientName: client.name },
      server,
      retry: 2,
      maxWorkers: 4,
    },
  };
}

const reportPath = process.env.TEST_REPORT;

export default defineConfig({
  test: {
    ...(reportPath && { reporters: ["dot", new TestReporter(reportPath)] }),
    // What tests provoke is logged as it would be for a user; only beside a failure does it say anything.
    silent: "passed-only",
    onConsoleLog: (text) => !text.includes("Lit is in dev mode"),
    attachmentsDir: "test-results/attachments",
    // Counts here only, not in a project: how long the page of a client's tests may take to come.
    browser: { connectTimeout: TEST_PATIENCE_MS },
    projects: [
      {
        test: {
          name: "plain",
          ...patience,
          environment: "node",
          include: ["**/*.test.{ts,tsx}"],
          exclude: [...exclude, "**/*.browser.test.{ts,tsx}", "**/*.flow.test.ts"],
          server,
        },
      },
      ...clients.map(createBrowserProject),
      ...clients.map(createFlowProject),
    ],
  },
});
