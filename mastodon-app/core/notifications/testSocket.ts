/** A WebSocket whose server is the test. */
export class TestSocket extends EventTarget {
  /**
   * Collects sockets across tests and is not emptied here, so counts include earlier ones.
   */
  static opened: TestSocket[] = [];
  /**
   * Follows the numbers of a real WebSocket: 0 connecting, 1 open, 3 closed.
   */
  readyState = 0;
  sent: string[] = [];
  readonly url: string;
  readonly protocols: string[];

  constructor(url: string | URL, protocols: string[] = []) {
    super();
    this.url = String(url);
    this.protocols = protocols;
    TestSocket.opened.push(this);
  }

  accept(): void {
    this.readyState = 1;
    this.dispatchEvent(new Event("open"));
  }

  send(text: string): void {
    this.sent.push(text);
  }

  say(event: string, payload: object, stream = "user:notification"): void {
    // The payload is JSON inside JSON, as Mastodon streams it.
    const data = JSON.stringify({
      stream: [stream],
      event,
      payload: JSON.stringify(payload),
    });
    this.dispatchEvent(new MessageEvent("message", { data }));
  }

  close(): void {
    // A second call must not send a second close event.
    if (this.readyState === 3) return;
    this.readyState = 3;
    this.dispatchEvent(new Event("close"));
  }
}
