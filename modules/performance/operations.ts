/** Operations whose argument or answer has a form of its own. */
import { type Callback, guarded, type Operation } from "#client";

/** The argument is put in order before it is sent. */
export const ordered =
  <A, B, V>(order: (asked: A) => B, ask: Operation<[B], V>): Operation<[A], V> =>
  (asked, ...rest) =>
    ask(order(asked), ...rest);

/** The callback gets bOk, the value, stErrId, stErrMsg; null for a value that did not come. */
export const valueSecond =
  <A extends unknown[], V>(count: A["length"], ask: Operation<A, V>): Operation<A, V> =>
  async (...args) => {
    const given = args.slice(0, count) as A;
    const [fnCb, scope, o] = args.slice(count) as [Callback?, unknown?, object?];
    const answer = await ask(...given, null, null, o);
    const told = answer.bOk ? [true, answer.value, "", ""] : [false, null, answer.stErrId, answer.stErrMsg];
    guarded(() => fnCb?.apply(scope, told as never[]));
    return answer;
  };
