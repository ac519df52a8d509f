import type { WebServiceClient } from '../../src/model/webservice/client';

/**
 * Milliseconds in which the test library may keep the page busy with a copy of an answer. They do not count, because
 * they are only needed in tests.
 */
const COPYING = 1000;

/** Calls `onAnswer` for each answer of the back-end, before the app reads it. Returns a function that ends this. */
export function followAnswers(client: WebServiceClient, onAnswer: () => void): () => void {
  const { transport } = client;
  client.transport = async (request) => {
    const answer = await transport(request);
    await new Promise((resolve) => setTimeout(resolve, COPYING));
    onAnswer();
    return answer;
  };
  return () => {
    client.transport = transport;
  };
}
