import { relative } from "node:path";

const MINUTES = Number(process.env.VELTO_TEST_MINUTES ?? 45);

/** A reporter that ends a run which would never end by itself, and names the files that it waited for. */
export default class EndHangingTests {
  #waiting = new Set();
  #limit;

  onTestRunStart(specifications) {
    for (const { project, moduleId } of specifications) this.#waiting.add(nameOf(project, moduleId));
    this.#limit = setTimeout(() => {
      const names = [...this.#waiting];
      console.error(`The tests didn't end within ${MINUTES} minutes. Not finished: ${names.length} files`);
      for (const name of names.slice(0, 20)) console.error(`  ${name}`);
      process.exit(1);
    }, MINUTES * 60_000);
  }
  onTestModuleEnd({ project, moduleId }) {
    this.#waiting.delete(nameOf(project, moduleId));
  }
  onTestRunEnd() {
    clearTimeout(this.#limit);
  }
}

const nameOf = (project, file) => `${project.name}  ${relative(process.cwd(), file)}`;
