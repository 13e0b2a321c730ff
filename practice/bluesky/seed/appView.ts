import type { ReferenceServers } from "../servers.ts";
import type { WrittenPost } from "./posts.ts";
import type { RecordRef, Seeder } from "./writer.ts";

const SCHEMA = "app_view";
const TRUSTED_VERIFIERS = ["ferry", "ngozi"];

/**
 * Whoever first marks notifications as seen may be taken for somebody who wants them only from people they follow: the app
 * view notes two times of seeing at once, and either may come first.
 */
export async function keepAllNotifications({ appViewDatabase }: ReferenceServers): Promise<void> {
  await appViewDatabase.pool.query(`
    create function ${SCHEMA}.keep_all_notifications() returns trigger language plpgsql as
      $$ begin new."priorityNotifs" := false; return new; end $$;
    create trigger keep_all_notifications before insert on ${SCHEMA}.actor_state for each row
      when (new."lastSeenPriorityNotifs" is not null) execute function ${SCHEMA}.keep_all_notifications();`);
}

/** People whom others vouch for; one of Marta's two verifications is taken back again. */
export async function writeVerifications(
  seeder: Seeder,
  { appViewDatabase }: ReferenceServers,
): Promise<void> {
  const dids = TRUSTED_VERIFIERS.map((name) => seeder.get(name).did);
  await appViewDatabase.pool.query(
    `update ${SCHEMA}.actor set "trustedVerifier" = true where did = any($1)`,
    [dids],
  );
  const pairs = [
    ["ferry", "marta", "Marta Ilves", 2600],
    ["ngozi", "marta", "Marta Ilves", 4000],
    ["ngozi", "reem", "ريم الحسن", 9000],
    ["ngozi", "devika", "Devika Rao · देविका", 9000],
  ] as const;
  const keys = pairs.map(([by, subject, displayName, minutesAgo]) => {
    const key = seeder.createKey();
    const { did, handle } = seeder.get(subject);
    const value = { subject: did, handle, displayName, createdAt: seeder.time(minutesAgo) };
    seeder.get(by).add("app.bsky.graph.verification", key, value);
    return key;
  });
  await seeder.flush();
  const ngozi = seeder.get("ngozi");
  await ngozi.agent.com.atproto.repo.deleteRecord({
    repo: ngozi.did,
    collection: "app.bsky.graph.verification",
    rkey: keys[1] ?? "",
  });
}

interface Label {
  uri: string;
  cid?: string;
  value: string;
  by?: string;
}

/** Labels that the network's moderation and the community's labeler have set. */
export async function writeLabels(
  seeder: Seeder,
  posts: WrittenPost[],
  servers: ReferenceServers,
): Promise<void> {
  const find = (id: string) => posts.find(({ seed }) => seed.id === id)?.ref;
  const spoilers = seeder.get("spoilers").did;
  const labels: Label[] = posts.flatMap(({ seed, ref }) =>
    (seed.labels ?? []).map((value) => ({ ...ref, value })),
  );
  labels.push({ uri: seeder.get("megadeals").did, value: "spam" });
  for (const [id, value] of [
    ["summerBook", "spoiler"],
    ["worstTake", "unreliable"],
    ["boots", "quote-heavy"],
  ] as const) {
    const ref = find(id);
    if (ref) labels.push({ ...ref, value, by: spoilers });
  }
  for (const { uri, cid = "", value, by = servers.identities.labelerDid } of labels) {
    await servers.appViewDatabase.pool.query(
      `insert into ${SCHEMA}.label (src, uri, cid, val, neg, cts) values ($1, $2, $3, $4, false, $5) on conflict do nothing`,
      [by, uri, cid, value, seeder.time(60)],
    );
  }
}

/** Notifications that carry the time at which the app view wrote them, with an age in minutes instead. */
const NOTIFICATION_AGES = { unverified: 1500, "starterpack-joined": 2900 };

/** The app view found everything a moment ago; it has to look as if it had been there all the time. */
export async function backdate(
  seeder: Seeder,
  { appViewDatabase: { pool } }: ReferenceServers,
): Promise<void> {
  for (const [reason, minutesAgo] of Object.entries(NOTIFICATION_AGES)) {
    const values = [seeder.time(minutesAgo), reason];
    await pool.query(`update ${SCHEMA}.notification set "sortAt" = $1 where reason = $2`, values);
  }
  const { rows } = await pool.query<{ table_name: string }>(
    `select table_name from information_schema.columns
     where table_schema = $1 and column_name in ('createdAt', 'indexedAt') and is_generated = 'NEVER'
     group by table_name having count(*) = 2`,
    [SCHEMA],
  );
  for (const { table_name: table } of rows) {
    await pool.query(
      `update ${SCHEMA}."${table}" set "indexedAt" = "createdAt" where "createdAt" < "indexedAt"`,
    );
  }
  await pool.query(
    `update ${SCHEMA}.record set "indexedAt" = json::jsonb ->> 'createdAt'
     where json::jsonb ->> 'createdAt' < "indexedAt"`,
  );
}

/** Lists that the network's operators keep by hand, and a notification that the app view alone never sends. */
export async function writeEditorial(
  seeder: Seeder,
  posts: WrittenPost[],
  records: Map<string, RecordRef>,
  { appViewDatabase: { pool } }: ReferenceServers,
): Promise<void> {
  for (const [position, name] of ["nadia", "quiet", "spoilers", "commons", "hana", "pavel"].entries()) {
    await pool.query(`insert into ${SCHEMA}.suggested_follow (did, "order") values ($1, $2)`, [
      seeder.get(name).did,
      position + 1,
    ]);
  }
  for (const [position, key] of ["whats-hot", "reading", "pictures", "small-hours"].entries()) {
    await pool.query(`insert into ${SCHEMA}.suggested_feed (uri, "order") values ($1, $2)`, [
      records.get(`feed:${key}`)?.uri,
      position + 1,
    ]);
  }
  const marta = seeder.get("marta");
  const hana = seeder.get("hana");
  await marta.agent.app.bsky.notification.putActivitySubscription({
    subject: hana.did,
    activitySubscription: { post: true, reply: false },
  });
  const devlog = posts.find(({ seed }) => seed.id === "devlog");
  if (!devlog) return;
  await pool.query(
    `insert into ${SCHEMA}.notification (did, "recordUri", "recordCid", author, reason, "sortAt") values ($1, $2, $3, $4, 'subscribed-post', $5)`,
    [marta.did, devlog.ref.uri, devlog.ref.cid, hana.did, seeder.time(devlog.minutesAgo)],
  );
}
