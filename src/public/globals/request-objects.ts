/**
 * The `XMLHttpRequest` of each manager and task queue. Third-party code reads the latest response from it, or sends its
 * own requests with it. The client itself sends requests in another way.
 */
import { CBaseModel, setRequestStateListener } from "../../net/base-model.ts";
import type { Reply } from "../../net/transport.ts";

/** State of a request, without a response as long as it is in flight. */
export const requestStateOf = (readyState: number, reply?: Reply | null) => ({
  readyState,
  status: reply?.status ?? 0,
  responseText: reply?.text ?? "",
  getResponseHeader: (name: string): string | null => reply?.header(name) ?? null,
});

/** Shows the state of a client's request in `request`. The original members return when third-party code opens it. */
export function showRequestState(request: XMLHttpRequest, state: Partial<XMLHttpRequest>): void {
  const replacementMembers: Partial<XMLHttpRequest> = {
    ...state,
    open(...args: [string, string]) {
      for (const name of Object.keys(replacementMembers)) Reflect.deleteProperty(request, name);
      request.open(...args);
    },
  };
  for (const [name, value] of Object.entries(replacementMembers)) {
    Object.defineProperty(request, name, { value, configurable: true });
  }
}

const requestsOfManagers = new WeakMap<CBaseModel, XMLHttpRequest>();

function requestOf(manager: CBaseModel): XMLHttpRequest {
  const request = requestsOfManagers.get(manager) ?? new XMLHttpRequest();
  requestsOfManagers.set(manager, request);
  return request;
}

export function addRequestObjectsToManagers(): void {
  setRequestStateListener((manager, readyState, reply) =>
    showRequestState(requestOf(manager), requestStateOf(readyState, reply)),
  );
  Object.defineProperty(CBaseModel.prototype, "m_xhrReq", {
    configurable: true,
    enumerable: true,
    get(this: CBaseModel) {
      return requestOf(this);
    },
    set(this: CBaseModel, request: XMLHttpRequest) {
      requestsOfManagers.set(this, request);
    },
  });
}
