import { randomBytes, randomUUID } from "node:crypto";
import { Answer, type Call, type Routes } from "../../shared/http.ts";
import type { Addresses } from "../addresses.ts";
import type { Bill, Ledger } from "../lightning/ledger.ts";
import { readHttpAuth } from "./authorization.ts";

const CHARACTERS_PER_SAT = 100;
const START_BALANCE = 20_000;

interface Account {
  pubkey: string;
  api_key: string;
  balance: number;
}

const LANGUAGES: Record<string, string> = {
  en: "English",
  ja: "日本語",
  ar: "العربية",
  pt: "Português",
  de: "Deutsch",
};

/**
 * Nobody here speaks all languages: each line is marked with the language that it would be in. So are the names of a
 * text's parts, which stand between equals signs.
 */
function translate(text: string, target: string): string {
  const language = LANGUAGES[target] ?? target;
  return text.replace(/^(=== )?(?=.*\S)/gm, `$1[${language}] `);
}

const refuse = (status: number, error: string, code?: string) =>
  new Answer(status, { error, ...(code ? { code } : {}) });

/** The makers' translations, which cost characters, and the bills by which one gets more of them. */
export function createTranslationRoutes(addresses: Addresses, ledger: Ledger): Routes {
  const accounts = new Map<string, Account>();
  const topUps = new Map<string, Bill>();
  const open = (pubkey: string): Account => {
    const created = { pubkey, api_key: randomBytes(16).toString("hex"), balance: START_BALANCE };
    const account = accounts.get(pubkey) ?? created;
    accounts.set(pubkey, account);
    return account;
  };
  const findByKey = (key: string | undefined) =>
    [...accounts.values()].find(({ api_key }) => api_key === key);
  const findAccount = ({ method, site, path, headers }: Call): Account | undefined => {
    const pubkey = readHttpAuth(headers.authorization, method, `${addresses.getOrigin(site)}${path}`);
    return pubkey ? open(pubkey) : findByKey(headers.authorization?.replace(/^Bearer /, ""));
  };
  const unknown = () => refuse(403, "Invalid API key.", "00403");

  return {
    "GET /v1/translation/account": (call) => findAccount(call) ?? unknown(),
    "POST /v1/translation/regenerate-api-key"(call) {
      const account = findAccount(call);
      if (!account) return unknown();
      account.api_key = randomBytes(16).toString("hex");
      return { api_key: account.api_key };
    },
    async "POST /v1/translation/translate"(call) {
      const { q, target, api_key } = await call.readJson();
      const account = findAccount(call) ?? findByKey(String(api_key));
      if (!account) return unknown();
      const text = String(q);
      if (text.length > account.balance) return refuse(402, "Insufficient balance.", "00402");
      account.balance -= text.length;
      return { translatedText: translate(text, String(target)) };
    },
    async "POST /v1/transactions"({ readJson }) {
      const { pubkey, amount, purpose } = await readJson();
      if (!Number.isInteger(amount) || Number(amount) < 1000)
        return refuse(400, "Minimum top up is 1000 sats.");
      if (!/^[0-9a-f]{64}$/.test(String(pubkey)) || purpose !== "translation")
        return refuse(400, "Bad request.");
      const sats = Number(amount);
      const bill = ledger.bill({
        milliSats: sats * 1000,
        description: `${sats * CHARACTERS_PER_SAT} characters of translation`,
        expirySeconds: 600,
        onPaid: () => {
          open(String(pubkey)).balance += sats * CHARACTERS_PER_SAT;
        },
      });
      const transactionId = randomUUID();
      topUps.set(transactionId, bill);
      return { transactionId, invoiceId: bill.invoice };
    },
    "POST /v1/transactions/:id/check"({ params }) {
      const bill = topUps.get(params.id ?? "");
      if (!bill) return refuse(404, "Transaction not found.");
      if (bill.settledAtSeconds !== undefined) return { state: "settled" };
      return { state: bill.expiresAtSeconds < Date.now() / 1000 ? "failed" : "pending" };
    },
  };
}

/** It has codes of its own for Portuguese from Brazil and for traditional Chinese. */
const LIBRE_CODES = "ar de en es fa fr hi hu it ja ko nl pb pl pt ru sv th tr uk zh zt".split(" ");

/** A translation server of the kind that people run themselves, with as many languages as they like; it wants the key "open sesame". */
export function createLibreTranslateRoutes(codes = LIBRE_CODES): Routes {
  return {
    async "POST /translate"({ readJson }) {
      const { q, target, api_key } = await readJson();
      if (api_key !== "open sesame") return refuse(403, "Invalid API key");
      const code = String(target).toLowerCase();
      if (!codes.includes(code)) return refuse(400, `${code} is not supported`);
      return { translatedText: translate(String(q), String(target)) };
    },
  };
}
