import { build } from "esbuild";
import type { Plugin } from "vite";

export interface InlineScript {
  /** Of the module. */
  path: string;
  exportName: string;
  /** What the function is called with. */
  facts?: object;
  /** Runs it once the page's styles are there; otherwise it runs before anything that the page loads. */
  isInBody?: boolean;
}

/** Calls a function in the page itself. */
export function inlineScript({ path, exportName, facts = {}, isInBody = false }: InlineScript): Plugin {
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
        return html.replace(isInBody ? /(?<=<body>\s*)\S/ : /<(?:link|script)/, (next) => script + next);
      },
    },
  };
}
