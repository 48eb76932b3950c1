/**
 * Characters of the longest loan file that is read. Whole applications stay below 1 MB; longer texts can only be something
 * else, or meant to keep the program busy. Everybody else waits while the backend reads one.
 */
export const LONGEST_FILE = 5_000_000;
