import { topicOf } from "../lib/messages/threads";
import { changeRows } from "./migration";

/** Letters find their thread by its topic. */
export const addTopics = changeRows("emailThreads", ({ subject = "", topic }) =>
  topic === undefined ? { topic: topicOf(subject) } : null,
);
