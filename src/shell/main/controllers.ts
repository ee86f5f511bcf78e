export interface Controllers {
  /** What is registered when the modules' data is there. */
  register(): void;
  updateTodoCount(): void;
}

export function makeControllers(): Controllers {
  return { register() {}, updateTodoCount() {} };
}
