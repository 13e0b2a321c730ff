import { readdirSync, readFileSync } from "node:fs";
import { dirname, join, normalize } from "node:path";
import type { ImportRules } from "./clientDescription.ts";
import { clients, getFolder } from "./clients.ts";

/** What serves the client's makers, not the client: it may import from anywhere. */
const NOT_SHIPPED =
  /^(dist|flows|build|bench)\/|(^|\/)node_modules\/|^(client\.config|bench)\.ts$|\.test\.tsx?$|(^|\/)(test[A-Z]\w*|\w+TestKit)\.tsx?$|\.d\.ts$/;

const IMPORT = /(?:^|[\s;}])(?:from|import)\s*\(?\s*"(\.[^"]+)"/g;

const findLayer = ({ layers }: ImportRules, path: string): number =>
  layers.findIndex(([, ...patterns]) => patterns.some((pattern) => pattern.test(path)));

/** Says what is wrong with the import of `target` in `path`, if anything is. */
export function judgeImport(rules: ImportRules, path: string, target: string): string | undefined {
  if (target.startsWith("..")) return `${path} imports ${target}, which is no part of this client`;
  if (NOT_SHIPPED.test(target)) return `${path} imports ${target}, which is not shipped`;
  if (rules.apart?.test(target)) return undefined;
  const from = findLayer(rules, path);
  const to = findLayer(rules, target);
  if (to === -1 || to >= from) return undefined;
  return `${path} (${rules.layers[from]?.[0]}) imports ${target} from above (${rules.layers[to]?.[0]})`;
}

export function checkImports(folder: string, rules: ImportRules): string[] {
  const paths = readdirSync(folder, { recursive: true, encoding: "utf8" }).filter(
    (path) => /\.tsx?$/.test(path) && !NOT_SHIPPED.test(path) && !rules.apart?.test(path),
  );
  return paths.flatMap((path) => {
    if (findLayer(rules, path) === -1) return `${path} lies in no layer that client.config.ts names`;
    const source = readFileSync(join(folder, path), "utf8");
    return [...source.matchAll(IMPORT)].flatMap(([, specifier = ""]) => {
      return judgeImport(rules, path, normalize(join(dirname(path), specifier))) ?? [];
    });
  });
}

if (process.argv[1] === import.meta.filename) {
  const faults = clients.flatMap((client) =>
    checkImports(getFolder(client), client.imports).map((fault) => `${client.name}-app/${fault}`),
  );
  for (const fault of faults) console.error(fault);
  if (faults.length > 0) process.exitCode = 1;
}
