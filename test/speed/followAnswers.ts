import type { WebServiceClient } from '../../src/model/webservice/client';

/** For how long whoever drives the page from outside keeps it busy with a copy of an answer; no driver waits for that. */
const COPYING = 1000;

/** Tells of each answer of the back-end before the app reads it, until the returned function is called. */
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
