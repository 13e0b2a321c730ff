import { execFile } from "node:child_process";
import { chmod, readFile, writeFile } from "node:fs/promises";
import { join, resolve } from "node:path";
import { promisify } from "node:util";
import { createWholeFolder } from "./wholeFolder.ts";

const packages = resolve(import.meta.dirname, "../node_modules");
const NAME = "@sparticuz/chromium";

const UNPACK = `
  import chromium from "${NAME}";
  await chromium.executablePath();
`;

/** The machine's letters, where it has any, and those of the package. */
const FONTS = `<?xml version="1.0"?>
<!DOCTYPE fontconfig SYSTEM "fonts.dtd">
<fontconfig>
  <include ignore_missing="yes">/etc/fonts/fonts.conf</include>
  <dir prefix="relative">fonts</dir>
  <cachedir prefix="xdg">fontconfig</cachedir>
</fontconfig>
`;

/**
 * Only the browser gets the package's libraries: other programs of a machine go with the machine's own. FC_FONTATIONS it
 * sets by itself, to the same: where the variable is new, that moves the environment while other threads read it, and one
 * start in a hundred ended in a crash.
 */
const START = `#!/bin/sh
here=$(dirname "$0")
export FONTCONFIG_FILE="$here/fonts.conf"
export LD_LIBRARY_PATH="$here/al2023/lib\${LD_LIBRARY_PATH:+:$LD_LIBRARY_PATH}"
export FC_FONTATIONS=1
exec "$here/chromium" "$@"
`;

/** The browser that comes with the packages, with the libraries and the letters that a bare Linux lacks. */
export async function unpackChromium(): Promise<string> {
  const { version } = JSON.parse(await readFile(join(packages, NAME, "package.json"), "utf8"));
  const folder = join(packages, `.cache/chromium-${version}`);
  await createWholeFolder(folder, async (unfinished) => {
    await promisify(execFile)(process.execPath, ["--input-type=module", "--eval", UNPACK], {
      cwd: packages,
      // It unpacks into the temporary folder, and its libraries only where it believes to be at Amazon's.
      env: { ...process.env, TMPDIR: unfinished, AWS_EXECUTION_ENV: "nodejs20.x" },
    });
    await writeFile(join(unfinished, "fonts.conf"), FONTS);
    await writeFile(join(unfinished, "start"), START, { mode: 0o755 });
    // Whoever else uses this machine may run it, too.
    await chmod(join(unfinished, "chromium"), 0o755);
  });
  return join(folder, "start");
}
