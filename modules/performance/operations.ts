/** Wrappers that change an operation's argument or its callback. */
import { type Callback, type Operation, runSafely } from "#client";

export const mapArgument =
  <A, B, V>(map: (argument: A) => B, operation: Operation<[B], V>): Operation<[A], V> =>
  (argument, ...rest) =>
    operation(map(argument), ...rest);

/**
 * Calls the callback with (bOk, value, stErrId, stErrMsg); the value is null after a failure.
 * @param manager `this` in callbacks that have no scope
 * @param argumentCount number of the operation's own arguments, before the callback
 */
export const withValueAsSecondCallbackArgument =
  <A extends unknown[], V>(manager: object, argumentCount: A["length"], operation: Operation<A, V>): Operation<A, V> =>
  async (...args) => {
    const argumentsBeforeCallback = args.slice(0, argumentCount) as A;
    const [fnCb, scope, options] = args.slice(argumentCount) as [Callback?, unknown?, object?];
    const result = await operation(...argumentsBeforeCallback, null, null, options);
    const callbackArguments = result.bOk
      ? [true, result.value, "", ""]
      : [false, null, result.stErrId, result.stErrMsg];
    runSafely(() => fnCb?.apply(scope ?? manager, callbackArguments as never[]));
    return result;
  };
