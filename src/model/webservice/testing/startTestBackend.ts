import { onTestFinished } from 'vitest';
import { type Backend, startBackend } from '../../../../backend/backend';
import type { Operation } from '../../../../backend/operation';
import { Container } from '../../../core/dependencyInjection';
import { WebServiceClient } from '../client';
import { sendFromNode } from './sendFromNode';

interface TestBackendOptions {
  client?: WebServiceClient;
  /** Makes the device authenticate itself, as a real back-end does. */
  authenticated?: boolean;
}

/** Starts a back-end for one test and connects the client to it. */
export async function startTestBackend(
  operations: Record<string, Operation> = {},
  { client = Container.get(WebServiceClient), authenticated = false }: TestBackendOptions = {},
): Promise<Backend> {
  const backend = await startBackend({
    appFolder: import.meta.dirname,
    log: () => undefined,
    operations,
    open: !authenticated,
  });
  onTestFinished(() => backend.close());
  client.transport = sendFromNode;
  client.initialize('QORE', 'MorvellApp');
  client.setBackendUrl(`${backend.url}/DataServices/`);
  return backend;
}
