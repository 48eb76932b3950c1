import { setImmediate as nextTurn } from "node:timers/promises";

/** The most calls of members that go ahead of a waiting job. */
const MOST_BEFORE_A_JOB = 8;

/** Lets one transaction run at a time. */
export class Turns {
  private readonly people: (() => Promise<void>)[] = [];
  private readonly jobs: (() => Promise<void>)[] = [];
  private overtaken = 0;
  private isRunning = false;

  take<T>(task: () => Promise<T>, isJob: boolean): Promise<T> {
    return new Promise((resolve, reject) => {
      (isJob ? this.jobs : this.people).push(() => task().then(resolve, reject));
      if (!this.isRunning) void this.run();
    });
  }

  private async run(): Promise<void> {
    this.isRunning = true;
    for (;;) {
      // Functions seldom wait for anything outside: without a break, one client's calls would keep the messages of all
      // others unread.
      await nextTurn();
      const isJobsTurn = this.jobs.length > 0 && (this.people.length === 0 || this.overtaken >= MOST_BEFORE_A_JOB);
      this.overtaken = isJobsTurn || this.jobs.length === 0 ? 0 : this.overtaken + 1;
      const task = (isJobsTurn ? this.jobs : this.people).shift();
      if (!task) break;
      await task();
    }
    this.isRunning = false;
  }
}
