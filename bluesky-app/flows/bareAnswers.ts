import * as AtprotoSchemas from "@atcute/atproto";
import * as BlueskySchemas from "@atcute/bluesky";
import type { Page } from "playwright-core";

/** As far as the schemas' own objects are looked at here. */
interface Schema {
  type: string;
  wrapped?: Schema;
  item?: Schema;
  members?: Schema[];
  expected?: string;
  shape?: Record<string, Schema>;
}

/** Lists would end with the first page, and unions could not be told apart. */
const KEPT = ["cursor", "$type"];

const outputs = new Map<string, Schema>();
for (const module of [...Object.values(AtprotoSchemas), ...Object.values(BlueskySchemas)]) {
  if (!("mainSchema" in module) || !("nsid" in module.mainSchema)) continue;
  const { nsid, output } = module.mainSchema as unknown as { nsid: string; output?: { schema?: Schema } };
  if (output?.schema) outputs.set(nsid, output.schema);
}

function getTypeName({ shape }: Schema): string | undefined {
  const type = shape?.$type;
  return type?.expected ?? type?.wrapped?.expected;
}

/** The value without anything that its schema calls optional. */
function bare(schema: Schema | undefined, value: unknown): unknown {
  if (!schema || typeof value !== "object" || value === null) return value;
  if (schema.wrapped) return bare(schema.wrapped, value);
  if (Array.isArray(value)) return value.map((item) => bare(schema.item, item));
  if (schema.members) {
    const type = "$type" in value ? value.$type : undefined;
    return bare(
      schema.members.find((member) => getTypeName(member) === type),
      value,
    );
  }
  const { shape } = schema;
  if (!shape) return value;
  const members = Object.entries(value).filter(
    ([name]) => KEPT.includes(name) || shape[name]?.type !== "optional",
  );
  return Object.fromEntries(members.map(([name, member]) => [name, bare(shape[name], member)]));
}

/** From now on the servers tell this page no more than they must. */
export async function answerBarely(page: Page): Promise<void> {
  await page.route("**/xrpc/*", async (route) => {
    const nsid = new URL(route.request().url()).pathname.replace("/xrpc/", "");
    const schema = outputs.get(nsid);
    if (route.request().method() !== "GET" || !schema) return route.continue();
    try {
      const response = await route.fetch();
      if (!response.ok()) return await route.fulfill({ response });
      await route.fulfill({ response, json: bare(schema, await response.json()) });
    } catch {
      // The page has gone on.
      await route.abort().catch(() => {});
    }
  });
}
