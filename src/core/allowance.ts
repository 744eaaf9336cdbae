/** For what others can cause and the user can't overlook, such as a ring: how often each of them may cause it. */
import { log } from './log';

export interface Allowance {
  /** Whether it may happen once more because of them. If so, it counts. */
  take(who: string): boolean;
  /** As for somebody whom the user has just answered. */
  renew(who: string): void;
}

/** Everybody may cause it so often in a row, then once in each period, however often they and others try. */
export function createAllowance(what: string, inARow: number, periodMs: number): Allowance {
  /** When they will have all of it again. Whoever has it is not in here. */
  const fullAgainAt = new Map<string, number>();
  const refused = new Set<string>();
  const renew = (who: string) => {
    fullAgainAt.delete(who);
    refused.delete(who);
  };
  return {
    take(who) {
      // The user may put the clock back.
      const now = performance.now();
      const usedUntil = Math.max(now, fullAgainAt.get(who) ?? now);
      if (usedUntil - now > (inARow - 1) * periodMs) {
        if (!refused.has(who)) {
          refused.add(who);
          log.warn(`Holding back ${what}: somebody causes too many`);
        }
        return false;
      }
      const full = usedUntil + periodMs;
      fullAgainAt.set(who, full);
      setTimeout(() => fullAgainAt.get(who) === full && renew(who), full - now);
      return true;
    },
    renew,
  };
}
