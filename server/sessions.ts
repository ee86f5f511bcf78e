import { randomBytes } from "node:crypto";
import { HexHmacSha1 } from "../src/core/sha1.ts";
import { Refusal } from "./area.ts";
import type { Company, Person } from "./company.ts";

export const cookieName = "QXFE_SID";
const sessionLife = 8 * 3600_000;
const longSessionLife = 30 * 86400_000;
const challengeLife = 60_000;
const triesBeforeLock = 5;
const lockTime = 5 * 60_000;

interface Session {
  /** Undefined until the user has answered the challenge. */
  user?: Person;
  staysLoggedIn: boolean;
  until: number;
}

/** Sessions and logins. The challenge of a login is also the id of the session that it opens. */
export class Sessions {
  private readonly sessions = new Map<string, Session>();
  private readonly wrongTries = new Map<string, { count: number; at: number }>();
  private readonly company: Company;

  constructor(company: Company) {
    this.company = company;
  }

  begin(staysLoggedIn: boolean): { id: string; cookie: string } {
    for (const [old, { until }] of this.sessions) if (until < Date.now()) this.sessions.delete(old);
    const id = randomBytes(24).toString("hex");
    this.sessions.set(id, { staysLoggedIn, until: Date.now() + challengeLife });
    return { id, cookie: this.cookie(id, challengeLife) };
  }

  /** Opens the session and returns its cookie, if `proof` is the right answer to the challenge `id`. */
  answer(id: string, login: string, proof: string): string {
    const session = this.sessions.get(id);
    if (!session || session.user || session.until < Date.now())
      throw new Refusal("err.websvo.invalid_session", "", 403);
    this.sessions.delete(id);
    const tries = this.wrongTries.get(login);
    if (tries && tries.count >= triesBeforeLock && Date.now() - tries.at < lockTime) {
      throw new Refusal("err.websvo.auth_cd", "", 403);
    }
    const user = [...this.company.people.values()].find((person) => person.account?.login === login);
    if (!user?.account || HexHmacSha1(user.account.digest, id) !== proof) {
      this.wrongTries.set(login, { count: (tries?.count ?? 0) + 1, at: Date.now() });
      throw new Refusal("err.websvo.auth", "", 403);
    }
    this.wrongTries.delete(login);
    return this.open(user, session.staysLoggedIn, id);
  }

  open(user: Person, staysLoggedIn = false, id = randomBytes(24).toString("hex")): string {
    const life = staysLoggedIn ? longSessionLife : sessionLife;
    this.sessions.set(id, { user, staysLoggedIn, until: Date.now() + life });
    return this.cookie(id, staysLoggedIn ? life : undefined);
  }

  userOf(id: string): Person | undefined {
    const session = this.sessions.get(id);
    return session && session.until >= Date.now() ? session.user : undefined;
  }

  end(id: string): void {
    this.sessions.delete(id);
  }

  endAll(): void {
    this.sessions.clear();
  }

  private cookie(id: string, life?: number): string {
    return `${cookieName}=${id}; Path=/; SameSite=Lax${life ? `; Max-Age=${Math.round(life / 1000)}` : ""}`;
  }
}
