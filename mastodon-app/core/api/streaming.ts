import { createStreamingAPIClient, type mastodon } from "masto";

/**
 * The stream of one server. The kit's client would dial for ever; here a stream that has ended or never began ends
 * for its readers too, and whoever asks next opens a new one.
 */
export class Streaming {
  readonly #url: string;
  readonly #getToken: () => string | undefined;
  #open: mastodon.streaming.Client | undefined;

  constructor(url: string, getToken: () => string | undefined) {
    this.#url = url;
    this.#getToken = getToken;
  }

  get client(): mastodon.streaming.Client {
    this.#open ??= this.#connect();
    return this.#open;
  }

  #connect(): mastodon.streaming.Client {
    const end = () => {
      client.close();
      if (this.#open === client) this.#open = undefined;
    };
    class EndingSocket extends WebSocket {
      constructor(...target: ConstructorParameters<typeof WebSocket>) {
        super(...target);
        this.addEventListener("close", end);
      }
    }
    const client = createStreamingAPIClient({
      streamingApiUrl: this.#url,
      accessToken: this.#getToken(),
      implementation: EndingSocket,
    });
    return client;
  }
}
