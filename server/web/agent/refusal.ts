/** Refuses a request before anything has begun. Pages show the sentence. */
export class AgentRefusal extends Error {
  readonly status: 400 | 401 | 403 | 404 | 409;
  readonly code: string;

  constructor(status: AgentRefusal["status"], code: string, message: string) {
    super(message);
    this.status = status;
    this.code = code;
  }
}

/** Ends a turn with a sentence for the member. Any other error is a fault of this program or of the model's server. */
export class TurnFailure extends Error {}
