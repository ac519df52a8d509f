import { mox } from './contracts/mox';

function showState(text: string): void {
  const line = document.getElementById('mox-app-load-state');
  if (line) line.textContent = text;
}

function showError(error: unknown): void {
  const success = document.getElementById('mox-app-load-success');
  if (success) success.style.display = 'none';
  const holder = document.getElementById('mox-app-load-error');
  if (!holder) return;
  const message = document.createElement('p');
  message.className = 'mox-red mox-font-xl';
  message.textContent = error instanceof Error ? error.message : String(error);
  holder.appendChild(message);
}

async function start(): Promise<void> {
  await mox.platform.device?.getDeviceInfo();
}

start().then(() => showState('ready'), showError);
