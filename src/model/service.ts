import { CConfig } from "../core/config.ts";
import {
  type Column,
  type Columns,
  type Id,
  type Row,
  readColumns,
  type ValuesOf,
  writeColumns,
} from "../core/record.ts";
import { runSafely } from "../core/rethrow.ts";
import { CBaseModel } from "../net/base-model.ts";

export interface RequestOptions {
  bShowLoadMask?: boolean;
  /** If true, the request continues even if its page is closed. */
  keepalive?: boolean;
}
export interface Failure {
  bOk: false;
  stErrId: string;
  stErrMsg: string;
  /** True if a retry can't succeed. */
  isFinal?: boolean;
}
/** Result of an operation. Its promise never rejects. */
export type Result<V = void> = { bOk: true; value: V } | Failure;

/**
 * Gets the arguments (bOk, stErrId, stErrMsg, cfgResult). For some operations, the value comes first: (value, bOk, …).
 */
export type Callback = (...args: never[]) => void;
/** A function that sends a request to the server. */
export type Operation<A extends unknown[], V = void> = (
  ...args: [...A, fnCb?: Callback | null, scope?: unknown, options?: RequestOptions]
) => Promise<Result<V>>;

export type RequestValues<C, F = ValuesOf<C>> = RequestOptions &
  Partial<F> & { [K in keyof F as undefined extends F[K] ? never : K]: F[K] };
/** Arguments of an operation. They depend on `S`, the columns that the operation sends. */
export type OperationArguments<S> = S extends () => CConfig
  ? []
  : S extends Column<infer T>
    ? [T]
    : S extends Columns
      ? [RequestValues<S>]
      : [];

export const idWithRights = (idColumn: Column<string> | Column<number> | Column<Id>): Column<Id> => ({
  // a column that sends a record's id and also requests the rights on the record
  ...idColumn,
  write(tree, value) {
    idColumn.write(tree, value as never);
    tree.WriteBool("", "WithPermInfo", true);
  },
});

/** A query object with a record's id and the member that receives the record. */
export type RecordToLoad<M extends string, F, I extends string = "nId"> = { [K in I]: Id } & { [K in M]?: F };

type RequestContent = Column<never> | Column<unknown> | Columns | (() => CConfig) | undefined;
type ResponseReader = ((response: CConfig, ...args: never[]) => unknown) | Columns | undefined;

const isColumn = (content: RequestContent): content is Column<unknown> =>
  typeof content === "object" && typeof (content as Column<unknown>).read === "function";

function makeRequestBody(content: RequestContent, argument: unknown): CConfig | undefined {
  if (!content) return undefined;
  if (typeof content === "function") return content();
  const requestBody = new CConfig();
  if (isColumn(content)) content.write(requestBody, argument as never);
  else writeColumns(content, requestBody, (argument ?? {}) as object);
  return requestBody;
}

function readResponse(reader: ResponseReader, response: CConfig, args: unknown[]): unknown {
  if (typeof reader === "function") return reader(response, ...(args as never[]));
  if (!reader) return undefined;
  const responseValues = readColumns(reader, response);
  if (args[0]) Object.assign(args[0], responseValues);
  return responseValues;
}

/** Base class of managers. Each request is declared with the columns it sends and what to do with the response. */
export abstract class Service extends CBaseModel {
  abstract apiPath: string; // path of the manager's calls below "/KVB/DAPI/", or an absolute path if it begins with "/"

  /**
   * Declares a request.
   * @param call method and name, such as "POST Get"
   * @param content columns of the argument, or a function that returns the body
   * @param reader a function that reads a successful response, or columns that are read into the argument
   * @param valueAfterFailure if set, the callback gets the value as its first argument, or this one after a failure
   */
  protected defineRequest<const S extends RequestContent = undefined, V = void>(
    call: string,
    content?: S,
    reader?: (response: CConfig, ...args: OperationArguments<S>) => V,
    valueAfterFailure?: V,
  ): Operation<OperationArguments<S>, V>;
  protected defineRequest<const S extends Columns, const R extends Columns>(
    call: string,
    content: S,
    reader: R,
  ): Operation<[RequestValues<S> & Partial<ValuesOf<R>>], ValuesOf<R>>;
  protected defineRequest(
    call: string,
    content?: RequestContent,
    reader?: unknown,
    valueAfterFailure?: unknown,
  ): never {
    const [method = "GET", name = ""] = call.split(" ");
    const argumentCount = content === undefined || typeof content === "function" ? 0 : 1;
    return (async (...args: unknown[]) => {
      const operationArguments = args.slice(0, argumentCount);
      const [fnCb, scope, options] = args.slice(argumentCount) as [
        Callback | undefined,
        unknown,
        RequestOptions | undefined,
      ];
      const { bShowLoadMask, keepalive } =
        options ?? (isColumn(content) ? {} : ((operationArguments[0] ?? {}) as RequestOptions));
      const response = await this.Ajax({
        stUrl: this.urlOf(name),
        stMethod: method,
        cfgSendData: makeRequestBody(content, operationArguments[0]),
        bShowLoadMask,
        keepalive,
      });
      let result: Result<unknown>;
      const { bOk, stErrId, stErrMsg, isFinal, cfgResult } = response;
      if (!bOk) {
        result = { bOk, stErrId, stErrMsg, isFinal };
      } else {
        try {
          result = { bOk, value: readResponse(reader as ResponseReader, cfgResult, operationArguments) };
        } catch (error) {
          // the server has carried out the request, so don't report a network error
          result = { bOk: false, stErrId: "err.answer_not_read", stErrMsg: String(error), isFinal: true };
        }
      }
      const errorIdAndText = result.bOk ? { stErrId: "", stErrMsg: "" } : result;
      const callbackArguments: unknown[] = [result.bOk, errorIdAndText.stErrId, errorIdAndText.stErrMsg, cfgResult];
      if (valueAfterFailure !== undefined) {
        callbackArguments.unshift(result.bOk ? result.value : valueAfterFailure);
      }
      runSafely(() => fnCb?.apply(scope ?? this, callbackArguments as never[]));
      return result;
    }) as never;
  }

  /**
   * Defines a request that loads a record into the member `target` of the query object. After a failure, the record is
   * empty.
   */
  protected defineLoadIntoMember<F extends Row, const M extends string, const I extends string>(
    makeRecord: () => F,
    request: { call: string; idColumn: Column<Id>; id: I; target: M },
  ): Operation<[RecordToLoad<M, F, I>], F> {
    return (query, ...rest) => {
      const record = makeRecord();
      Object.assign(query, { [request.target]: record });
      const requestRecord = this.defineRequest(request.call, request.idColumn, (response: CConfig, id: Id) => {
        record.Import(id, response);
        return record;
      });
      return requestRecord(query[request.id], ...rest);
    };
  }

  private urlOf(name: string): string {
    const basePath = this.apiPath.startsWith("/") ? this.apiPath : `/KVB/DAPI/${this.apiPath}`;
    return name.startsWith("/") ? name : `${basePath}/${name}`;
  }
}
