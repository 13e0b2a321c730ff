/**
 * Where a list goes on. A load from the top has a place of its own, which counts once it has brought something: a list
 * whose reload fails or is overtaken goes on where it was.
 */
export class Restartable<Place> {
  readonly #start: () => Place;
  #newest: Place | undefined;
  current: Place;

  constructor(start: () => Place, current = start()) {
    this.#start = start;
    this.current = current;
  }

  async read<Page>(isFirst: boolean, readPage: (place: Place) => Promise<Page>): Promise<Page> {
    if (!isFirst) return readPage(this.current);
    const place = this.#start();
    this.#newest = place;
    const page = await readPage(place);
    if (this.#newest === place) this.current = place;
    return page;
  }
}
