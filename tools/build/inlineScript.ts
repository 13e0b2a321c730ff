import { build } from "esbuild";
import type { Plugin } from "vite";

export interface InlineScript {
  /** Of the module. */
  path: string;
  exportName: string;
  /** What the function is called with. */
  facts?: object;
}

/** Calls a function in the page itself, before anything that the page loads. */
export function inlineScript({ path, exportName, facts = {} }: InlineScript): Plugin {
  return {
    name: "inline-script",
    apply: "build",
    transformIndexHtml: {
      order: "pre",
      async handler(html) {
        const contents = `import { ${exportName} } from ${JSON.stringify(path)}; ${exportName}(${JSON.stringify(facts)});`;
        const { outputFiles } = await build({
          stdin: { contents, resolveDir: import.meta.dirname },
          bundle: true,
          write: false,
          minify: true,
          format: "iife",
          target: "es2023",
        });
        const code = outputFiles[0]?.text.trim().replaceAll("</", "<\\/") ?? "";
        const script = `<script>${code}</script>\n    `;
        return html.replace(/<(?:link|script)/, (next) => script + next);
      },
    },
  };
}
