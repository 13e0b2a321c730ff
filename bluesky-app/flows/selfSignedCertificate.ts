import { createHash, generateKeyPairSync, type KeyObject, sign } from "node:crypto";

/** One DER value: its tag, its length, its content. */
function der(tag: number, ...parts: Buffer[]): Buffer {
  const content = Buffer.concat(parts);
  const length = content.length;
  const head = length < 128 ? [length] : length < 256 ? [0x81, length] : [0x82, length >> 8, length & 0xff];
  return Buffer.concat([Buffer.from([tag, ...head]), content]);
}

const sequence = (...parts: Buffer[]) => der(0x30, ...parts);
const COMMON_NAME = Buffer.from("0603550403", "hex");
const ECDSA_WITH_SHA256 = sequence(Buffer.from("06082a8648ce3d040302", "hex"));

function toPem(bytes: Buffer): string {
  return `-----BEGIN CERTIFICATE-----\n${bytes.toString("base64").replace(/.{64}/g, "$&\n")}\n-----END CERTIFICATE-----\n`;
}

export interface SelfSignedCertificate {
  key: string;
  cert: string;
  /** A browser that is told to trust this key takes the certificate as any other, and keeps what comes with it. */
  publicKeyHash: string;
}

/** A certificate for a server on this machine. */
export function createSelfSignedCertificate(name: string): SelfSignedCertificate {
  const { privateKey, publicKey }: { privateKey: KeyObject; publicKey: KeyObject } = generateKeyPairSync(
    "ec",
    {
      namedCurve: "P-256",
    },
  );
  const subject = sequence(der(0x31, sequence(COMMON_NAME, der(0x0c, Buffer.from(name)))));
  const validity = sequence(der(0x17, Buffer.from("250101000000Z")), der(0x17, Buffer.from("491231235959Z")));
  const serial = der(0x02, Buffer.from([1]));
  const publicKeyInfo = publicKey.export({ type: "spki", format: "der" });
  const certificate = sequence(serial, ECDSA_WITH_SHA256, subject, validity, subject, publicKeyInfo);
  const signature = der(0x03, Buffer.from([0]), sign("sha256", certificate, privateKey));
  return {
    key: privateKey.export({ type: "pkcs8", format: "pem" }).toString(),
    cert: toPem(sequence(certificate, ECDSA_WITH_SHA256, signature)),
    publicKeyHash: createHash("sha256").update(publicKeyInfo).digest("base64"),
  };
}
