export { addRequests as addLeave } from "./practice-requests.ts";
