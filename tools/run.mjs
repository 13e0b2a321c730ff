// Plain JavaScript: it runs before anything is installed, then hands over to the tool of that name.
import { spawn, spawnSync } from "node:child_process";
import { existsSync, readFileSync } from "node:fs";
import { resolve } from "node:path";

const folder = resolve(import.meta.dirname ?? ".", "..");
const tools = { start: "start.ts", test: "test.ts", build: "build.ts", bench: "bench.ts" };

function readPackages(path) {
  return JSON.parse(readFileSync(resolve(folder, path), "utf8")).packages;
}

/** Whether some package that the lock file names is absent or there in another version. */
function isInstallNeeded() {
  if (!existsSync(resolve(folder, "node_modules/.package-lock.json"))) return true;
  const installed = readPackages("node_modules/.package-lock.json");
  return Object.entries(readPackages("package-lock.json")).some(
    ([path, { version, optional, link }]) =>
      path.startsWith("node_modules/") && !optional && !link && installed[path]?.version !== version,
  );
}

function install() {
  const isFirst = !existsSync(resolve(folder, "node_modules"));
  console.log(isFirst ? "Installing packages (once, takes a minute or two)…" : "Installing new packages…");
  const { status } = spawnSync("npm", [isFirst ? "ci" : "install", "--no-audit", "--no-fund"], {
    cwd: folder,
    stdio: ["ignore", "inherit", "inherit"],
    shell: process.platform === "win32",
  });
  if (status !== 0) {
    console.error("The packages could not be installed; the lines above say why.");
    process.exit(status ?? 1);
  }
}

const [name = "", ...args] = process.argv.slice(2);
const tool = tools[name];
if (!tool) {
  console.error(`Usage: node tools/run.mjs ${Object.keys(tools).join("|")}`);
  process.exit(2);
}
const [major = 0, minor = 0] = process.versions.node.split(".").map(Number);
if (major < 20 || (major === 20 && minor < 19)) {
  console.error(`Node.js 20.19 or later is needed; this is ${process.versions.node}.`);
  process.exit(1);
}
if (isInstallNeeded()) install();

const child = spawn(process.execPath, ["--import", "tsx", resolve(folder, "tools", tool), ...args], {
  cwd: folder,
  stdio: "inherit",
  // Ctrl+C goes to a whole group of processes; in a group of its own the tool stops its servers in order.
  detached: process.platform !== "win32",
});
for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"]) process.on(signal, () => child.kill(signal));
child.on("exit", (code) => process.exit(code ?? 1));
