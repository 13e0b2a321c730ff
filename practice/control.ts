/** What a test can ask a server of the practice network to do with the next requests. */
export interface ControlRule {
  /** Part of the address, such as a method id. */
  match: string;
  /** Only requests to this host, such as "media.localhost", where several share a port. */
  host?: string;
  /** Only requests that the data server would forward to this service, such as "#bsky_chat". */
  proxy?: string;
  /** Only requests of this method, such as "POST". */
  method?: string;
  /** Only requests that carry this access token, in their head or their address. */
  token?: string;
  /** Only requests from pages of this origin, such as "http://app.localhost:8081". */
  origin?: string;
  /** How often the rule holds; without it until `clear`. */
  times?: number;
  delayMs?: number;
  /** Answers so instead of the server. */
  answer?: { status: number; body?: unknown; headers?: Record<string, string> };
  /** Ends the connection without an answer. */
  drop?: boolean;
  /** Lets the server do its work, then ends the connection in place of the answer. */
  losesAnswer?: boolean;
  /** Keeps the request waiting until the test releases it. */
  hold?: boolean;
}
export interface HeldRequest {
  id: number;
  url: string;
}
export interface SeenRequest {
  method: string;
  host: string;
  url: string;
  proxy: string | null;
}

/**
 * Lets a test make one server of the practice network fail, dawdle, or answer in a chosen order. Each object has rules
 * of its own: tests that run side by side leave each other alone when they name whose requests they mean.
 */
export class PracticeControl {
  readonly #base: string;
  readonly #owner = crypto.randomUUID();

  constructor(serverUrl: string) {
    this.#base = `${serverUrl}/_control`;
  }

  async #call<Answer>(path: string, method = "GET", body?: unknown): Promise<Answer> {
    const response = await fetch(`${this.#base}/${path}`, {
      method,
      headers: { "practice-owner": this.#owner },
      ...(body === undefined ? {} : { body: JSON.stringify(body) }),
    });
    if (!response.ok) throw new Error(`The practice network refused ${path}: ${response.status}`);
    return response.json() as Promise<Answer>;
  }

  async add(rule: ControlRule): Promise<void> {
    await this.#call("rules", "POST", rule);
  }
  fail(
    match: string,
    status = 500,
    body: unknown = { error: "InternalServerError", message: "Practice failure" },
  ) {
    return this.add({ match, answer: { status, body } });
  }
  drop(match: string, more: Partial<ControlRule> = {}): Promise<void> {
    return this.add({ match, drop: true, ...more });
  }
  /** The change is made, but nobody hears of it. */
  loseAnswer(match: string, more: Partial<ControlRule> = {}): Promise<void> {
    return this.add({ match, losesAnswer: true, ...more });
  }
  slow(match: string, delayMs: number, more: Partial<ControlRule> = {}): Promise<void> {
    return this.add({ match, delayMs, ...more });
  }
  hold(match: string, more: Partial<ControlRule> = {}): Promise<void> {
    return this.add({ match, hold: true, ...more });
  }
  held(): Promise<HeldRequest[]> {
    return this.#call("held");
  }
  async release(id: number): Promise<void> {
    await this.#call(`held/${id}`, "POST");
  }
  /** Ends the streams that are open; a rule with `drop` or `answer` keeps new ones from opening. */
  async cutStreams(match = "", more: Pick<ControlRule, "host" | "token" | "origin"> = {}): Promise<void> {
    await this.#call("streams", "DELETE", { match, ...more });
  }
  /** Forgets the rules that came from here, and lets the requests go on that wait for them. */
  async clear(): Promise<void> {
    await this.#call("rules", "DELETE");
  }
  /** The requests since the last call, without preflights. */
  seen(): Promise<SeenRequest[]> {
    return this.#call("seen");
  }
}
