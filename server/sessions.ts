/*
 * Opens sessions by challenge and response, and keeps them in memory, so a restart ends them all.
 * A login begins as an entry without a user that lives for a minute; the right proof, computed
 * from the password digest and the entry's id, replaces it with a full session under the same id.
 * Later calls find the person by that id until the session expires. Wrong proofs are counted per
 * login name, apart from the sessions.
 */
import { randomBytes } from "node:crypto";
import { HexHmacSha1 } from "../src/core/sha1.ts";
import type { Company, Person } from "./company.ts";
import { Refusal } from "./routes.ts";

export const cookieName = "QXFE_SID";
const sessionLifeMs = 8 * 3600_000;
const longSessionLifeMs = 30 * 86400_000;
const loginChallengeLifeMs = 60_000;
const maxWrongPasswords = 5;
const accountLockMs = 5 * 60_000;

interface Session {
  /** Undefined until the user has answered the challenge. */
  user?: Person;
  staysLoggedIn: boolean;
  expiresAtMs: number;
}

/** Sessions and logins. The challenge of a login is also the id of the session that it opens. */
export class SessionStore {
  private readonly sessions = new Map<string, Session>();
  private readonly failedLogins = new Map<string, { count: number; atMs: number }>();
  private readonly company: Company;

  constructor(company: Company) {
    this.company = company;
  }

  beginLogin(staysLoggedIn: boolean): { id: string; cookie: string } {
    // Sweeps out expired entries. Between logins they stay in the map, so readers must compare the
    // time themselves.
    for (const [old, { expiresAtMs }] of this.sessions) if (expiresAtMs < Date.now()) this.sessions.delete(old);
    const id = randomBytes(24).toString("hex");
    this.sessions.set(id, { staysLoggedIn, expiresAtMs: Date.now() + loginChallengeLifeMs });
    return { id, cookie: this.makeCookie(id, loginChallengeLifeMs) };
  }

  /** Opens the session and returns its cookie, if `proof` is the right answer to the challenge `id`. */
  finishLogin(id: string, login: string, proof: string): string {
    const session = this.sessions.get(id);
    if (!session || session.user || session.expiresAtMs < Date.now())
      throw new Refusal("err.websvo.invalid_session", "", 403);
    // Deleted before the proof is checked: a challenge allows one attempt, and a wrong answer
    // needs a new `beginLogin`.
    this.sessions.delete(id);
    const loginFailures = this.failedLogins.get(login);
    // After the fifth wrong proof even the right one is refused for 5 minutes. Attempts refused
    // here don't change `atMs`, so they don't prolong the lock.
    if (loginFailures && loginFailures.count >= maxWrongPasswords && Date.now() - loginFailures.atMs < accountLockMs) {
      throw new Refusal("err.websvo.auth_cd", "", 403);
    }
    const user = [...this.company.people.values()].find((person) => person.account?.login === login);
    // An unknown login gets the same error as a wrong password, and counts as a failure too.
    if (!user?.account || HexHmacSha1(user.account.passwordDigest, id) !== proof) {
      this.failedLogins.set(login, { count: (loginFailures?.count ?? 0) + 1, atMs: Date.now() });
      throw new Refusal("err.websvo.auth", "", 403);
    }
    this.failedLogins.delete(login);
    return this.openSession(user, session.staysLoggedIn, id);
  }

  openSession(user: Person, staysLoggedIn = false, id = randomBytes(24).toString("hex")): string {
    const lifeMs = staysLoggedIn ? longSessionLifeMs : sessionLifeMs;
    this.sessions.set(id, { user, staysLoggedIn, expiresAtMs: Date.now() + lifeMs });
    // Without Max-Age the browser drops the cookie when its own session ends; the server's limit
    // of 8 hours applies regardless.
    return this.makeCookie(id, staysLoggedIn ? lifeMs : undefined);
  }

  userOf(id: string): Person | undefined {
    const session = this.sessions.get(id);
    return session && session.expiresAtMs >= Date.now() ? session.user : undefined;
  }

  endSession(id: string): void {
    this.sessions.delete(id);
  }

  endAllSessions(): void {
    this.sessions.clear();
  }

  private makeCookie(id: string, lifeMs?: number): string {
    return `${cookieName}=${id}; Path=/; SameSite=Lax${lifeMs ? `; Max-Age=${Math.round(lifeMs / 1000)}` : ""}`;
  }
}
