// Stands in for the package of this name, which Bluesky's own server asks for: that one has to be fetched from elsewhere
// or compiled for each Node.js. Here is what the server uses of it.
const { Database } = require("node-sqlite3-wasm");

const RETURNS_ROWS = /^\s*(select|with|pragma)\b|\breturning\b/i;
/** The server goes by these: it tries again, or says that a name is taken. */
const CODES = [
  [/^UNIQUE constraint failed/, "SQLITE_CONSTRAINT_UNIQUE"],
  [/^database is locked/, "SQLITE_BUSY"],
];

const toBuffer = (value) =>
  value instanceof Uint8Array ? Buffer.from(value.buffer, value.byteOffset, value.byteLength) : value;
const toRow = (row) =>
  Object.fromEntries(Object.entries(row).map(([name, value]) => [name, toBuffer(value)]));

function withCode(work) {
  try {
    return work();
  } catch (error) {
    const [, code] = CODES.find(([message]) => message.test(error.message)) ?? [];
    throw Object.assign(error, { code });
  }
}

module.exports = class {
  #database;

  constructor(path) {
    this.#database = new Database(path);
  }

  pragma(text) {
    return this.#database.all(`PRAGMA ${text}`);
  }

  prepare(sql) {
    return {
      reader: RETURNS_ROWS.test(sql),
      all: (values) => withCode(() => this.#database.all(sql, values)).map(toRow),
      run: (values) => withCode(() => this.#database.run(sql, values)),
    };
  }

  close() {
    this.#database.close();
  }
};
