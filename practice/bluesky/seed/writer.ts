import { AppBskyRichtextFacet, AtpAgent, type BlobRef, RichText } from "@atproto/api";
import { encodeRecordKey } from "../recordKey.ts";
import type { ReferenceServers } from "../servers.ts";

export interface RecordRef {
  uri: string;
  cid: string;
}

interface Write {
  collection: string;
  recordKey: string;
  value: Record<string, unknown>;
  done: (ref: RecordRef) => void;
}

const WRITES_A_COMMIT = 100;
const FIRST_KEY_TIME_US = 1_700_000_000_000_000;

/** One person's hands: records are collected and then written together. */
export class Writer {
  readonly agent: AtpAgent;
  readonly did: string;
  readonly handle: string;
  #writes: Write[] = [];

  constructor(agent: AtpAgent, did: string, handle: string) {
    this.agent = agent;
    this.did = did;
    this.handle = handle;
  }

  add(
    collection: string,
    recordKey: string,
    value: Record<string, unknown>,
    done: Write["done"] = () => {},
  ): void {
    this.#writes.push({ collection, recordKey, value: { $type: collection, ...value }, done });
  }

  async upload(bytes: Buffer, type = "image/jpeg"): Promise<BlobRef> {
    const { data } = await this.agent.uploadBlob(bytes, { encoding: type });
    return data.blob;
  }

  async flush(): Promise<void> {
    while (this.#writes.length > 0) {
      const writes = this.#writes.splice(0, WRITES_A_COMMIT);
      const { data } = await this.agent.com.atproto.repo.applyWrites({
        repo: this.did,
        writes: writes.map(({ collection, recordKey, value }) => ({
          $type: "com.atproto.repo.applyWrites#create" as const,
          collection,
          rkey: recordKey,
          value,
        })),
      });
      for (const [position, write] of writes.entries()) {
        const result = data.results?.[position];
        if (result && "uri" in result && "cid" in result) {
          write.done({ uri: String(result.uri), cid: String(result.cid) });
        }
      }
    }
  }
}

/** Writes the people's records step by step, so that what refers to another record comes after it. */
export class Seeder {
  readonly writers = new Map<string, Writer>();
  readonly nowMs = Date.now();
  readonly #servers: ReferenceServers;
  #nextKey = 0;

  constructor(servers: ReferenceServers) {
    this.#servers = servers;
  }

  async createAccount(name: string, password: string): Promise<Writer> {
    const agent = new AtpAgent({ service: this.#servers.dataServer.url });
    const handle = `${name}.test`;
    const { data } = await agent.createAccount({ handle, email: `${name}@practice.test`, password });
    const writer = new Writer(agent, data.did, handle);
    this.writers.set(name, writer);
    return writer;
  }

  get(name: string): Writer {
    const writer = this.writers.get(name);
    if (!writer) throw new Error(`Nobody is called "${name}"`);
    return writer;
  }

  /** An address of the seed, with the port that this network has. */
  completeAddress(address: string): string {
    return address.replace("SERVICES_PORT", String(this.#servers.ports.services));
  }

  /** A record key that is the same in every network filled with the same records. */
  createKey(): string {
    return encodeRecordKey(FIRST_KEY_TIME_US + this.#nextKey++ * 1_000_000);
  }

  time(minutesAgo: number): string {
    return new Date(this.nowMs - minutesAgo * 60_000).toISOString();
  }

  /** Links, tags and mentions of a text, for as far as the people mentioned exist. */
  findFacets(text: string): RichText["facets"] {
    const richText = new RichText({ text });
    richText.detectFacetsWithoutResolution();
    const facets = richText.facets?.flatMap((facet) => {
      const features = facet.features.flatMap((feature) => {
        if (!AppBskyRichtextFacet.isMention(feature)) return [feature];
        const writer = [...this.writers.values()].find(({ handle }) => handle === feature.did);
        return writer ? [{ ...feature, did: writer.did }] : [];
      });
      return features.length > 0 ? [{ ...facet, features }] : [];
    });
    return facets?.length ? facets : undefined;
  }

  /** Writes everything collected so far and waits until the app view knows it. */
  async flush(): Promise<void> {
    await Promise.all([...this.writers.values()].map((writer) => writer.flush()));
    await this.#servers.processAll();
  }
}
