import { wait } from "../../../core/utils.ts";
import type { DataLayer } from "../../../dataLayer/dataLayer.ts";

const POLL_INTERVAL_MS = 5000;

/** Asks for news of a conversation while its screen is shown. */
export class MessageFetcher {
  readonly dataLayer: DataLayer;
  readonly convoId: string;
  _isPolling = false;
  /** How far the log was read; a screen that is shown again goes on from there. */
  _cursor = "";
  #isLooping = false;

  constructor(dataLayer: DataLayer, convoId: string) {
    this.dataLayer = dataLayer;
    this.convoId = convoId;
  }

  start(): void {
    this._isPolling = true;
    void this.runLoop();
  }

  stop(): void {
    this._isPolling = false;
  }

  async poll(): Promise<void> {
    const cursor = await this.dataLayer.requests.pollConvoMessages(this.convoId, this._cursor);
    this._cursor = cursor ?? this._cursor;
  }

  /** A stopped loop that is still waiting goes on when the screen is shown again meanwhile. */
  async runLoop(): Promise<void> {
    if (this.#isLooping) return;
    this.#isLooping = true;
    while (this._isPolling) {
      try {
        await this.poll();
      } catch (error) {
        console.warn("[chat] could not ask for new messages", error);
      }
      await wait(POLL_INTERVAL_MS);
    }
    this.#isLooping = false;
  }
}
