import { AtpAgent } from "@atproto/api";
import type { ReferenceServers } from "./servers.ts";

export interface PracticeAccount {
  did: string;
  handle: string;
  password: string;
  displayName: string;
}

const PASSWORD = "practice";
const PEOPLE = [
  ["marta", "Marta Ilves"],
  ["jonas", "Jonas Lindqvist"],
  ["aiko", "Aiko 相子"],
  ["reem", "ريم الحسن"],
  ["hana", "Hana"],
  ["kettle", "Kettle Club"],
] as const;

/** Fills an empty network with people and posts; the same at every start. */
export async function seedNetwork(servers: ReferenceServers): Promise<PracticeAccount[]> {
  const accounts: PracticeAccount[] = [];
  const agents: AtpAgent[] = [];
  for (const [name, displayName] of PEOPLE) {
    const agent = new AtpAgent({ service: servers.dataServer.url });
    const handle = `${name}.test`;
    const { data } = await agent.createAccount({
      handle,
      email: `${name}@practice.test`,
      password: PASSWORD,
    });
    await agent.upsertProfile((profile) => ({
      ...profile,
      displayName,
      description: `${displayName}, practising.`,
    }));
    accounts.push({ did: data.did, handle, password: PASSWORD, displayName });
    agents.push(agent);
  }
  for (const agent of agents) {
    for (const { did } of accounts) if (did !== agent.did) await agent.follow(did);
  }
  for (let turn = 0; turn < 12; turn++) {
    for (const [position, agent] of agents.entries()) {
      const createdAt = new Date(Date.now() - (turn * 6 + position) * 1_800_000).toISOString();
      await agent.post({
        text: `Notes from day ${turn + 1}: the harbour is quiet and the coffee is warm.`,
        createdAt,
      });
    }
  }
  await servers.processAll();
  return accounts;
}
