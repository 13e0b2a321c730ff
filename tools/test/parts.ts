import { existsSync } from "node:fs";
import { join, resolve } from "node:path";
import type { ClientDescription } from "../clientDescription.ts";
import { clients, getFolder, getProjectName, hasPage } from "../clients.ts";

export const resultsFolder = resolve(import.meta.dirname, "../../test-results");

export interface Part {
  name: string;
  command: string[];
  /** How many processor cores it keeps busy, by and large. */
  cores: number;
  env?: Record<string, string>;
  /** Vitest writes its counts there; every other part counts as one. */
  report?: string;
}

interface VitestOptions {
  cores: number;
  /** How many test files run at a time, where the project doesn't say it. */
  workers?: number;
  env?: Record<string, string>;
  /** Only tests whose path holds one of these. */
  paths?: string[];
}

function vitest(project: string, { cores, workers, env, paths = [] }: VitestOptions): Part {
  const report = join(resultsFolder, `${project}.json`);
  const options = ["--project", project, "--passWithNoTests"];
  if (workers) options.push(`--maxWorkers=${workers}`);
  return {
    name: `${project} tests`,
    command: ["vitest", "run", ...paths, ...options],
    cores,
    env: { ...env, TEST_REPORT: report },
    report,
  };
}

/** A browser, a client and its servers for each worker: two such parts keep eight cores busy, and more only slow each other. */
const FLOWS = { cores: 4, env: { FLOW_FRESH: "1" } };

const check = (name: string, ...command: string[]): Part => ({ name, command, cores: 1 });

function checkTypes(client: ClientDescription): Part[] {
  const folder = getFolder(client);
  const whole = check(`types of ${client.title}`, "tsc", "-p", folder);
  const worker = join(folder, "worker");
  return existsSync(join(worker, "tsconfig.json"))
    ? [whole, check(`types of ${client.title}'s worker`, "tsc", "-p", worker)]
    : [whole];
}

/** What `npm test` does for these clients, the longest first: they decide when all are done. */
export function listParts(chosen: readonly ClientDescription[]): Part[] {
  const isWhole = chosen.length === clients.length;
  const folders = chosen.flatMap(({ name }) => [`${name}-app/`, `practice/${name}/`]);
  return [
    ...chosen.filter(hasPage).map((client) => vitest(getProjectName(client, "flow"), FLOWS)),
    ...chosen.map((client) => vitest(getProjectName(client, "browser"), { cores: 3 })),
    vitest("plain", { cores: 3, workers: 3, ...(!isWhole && { paths: folders }) }),
    check("production build", "tsx", "tools/build.ts", ...chosen.map(({ name }) => name)),
    check("types", "tsc", "-p", "."),
    ...chosen.flatMap(checkTypes),
    check("lint", "biome", "check", "--error-on-warnings", "."),
    check("imports between layers", "tsx", "tools/checkImports.ts"),
  ];
}
