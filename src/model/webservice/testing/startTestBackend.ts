import { onTestFinished } from 'vitest';
import { type Backend, startBackend } from '../../../../backend/backend';
import type { Operation } from '../../../../backend/operations';
import { Container } from '../../../core/dependencyInjection';
import { WebServiceClient } from '../client';
import { sendFromNode } from './sendFromNode';

/** Starts a back-end for one test and connects the client to it. */
export async function startTestBackend(
  operations: Record<string, Operation> = {},
  client = Container.get(WebServiceClient),
): Promise<Backend> {
  const backend = await startBackend({ appFolder: import.meta.dirname, log: () => undefined, operations });
  onTestFinished(() => backend.close());
  client.transport = sendFromNode;
  client.initialize('QORE', 'MorvellApp');
  client.setBackendUrl(`${backend.url}/DataServices/`);
  return backend;
}
