/** An AI request fails after so long without any data. */
export const AGENT_REQ_TIMEOUT_MS = 120_000;

/** The longest answer of an AI service. */
export const AGENT_MAX_BUFFER_BYTES = 16 * 1024 * 1024;
