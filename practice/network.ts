/*
 * What every practice network keeps to. `practice/<name>/index.ts` exports `startPractice` of the type `StartPractice`;
 * it runs in a process of its own, so it may change what holds for a whole process.
 */

export interface PracticeOptions {
  /** Where the network keeps its data; one of its own choice when absent. */
  folder?: string;
  /** The first of the ports that the network uses; a taken one is told in words. With 0 it takes free ones, if it can. */
  portBase: number;
}

/** What a network tells of itself. It goes from one process to another, so all of it is plain JSON. */
export interface PracticeFacts {
  /** What the client is built with to talk to this network: the values that replace those of its settings module. */
  settings: object;
  /** People to sign in as, with what each needs for that; most screens are looked at with the first one. */
  accounts: readonly object[];
  /** Addresses of the network's servers by name; those of one kind may lie together in a record. */
  urls: Readonly<Record<string, string | Readonly<Record<string, string>>>>;
}

export interface PracticeNetwork extends PracticeFacts {
  stop(): Promise<void>;
}

export type StartPractice = (options: PracticeOptions) => Promise<PracticeNetwork>;
