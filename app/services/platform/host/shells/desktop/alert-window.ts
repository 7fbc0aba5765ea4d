import type { DesktopApi } from '../../../../../../shells/desktop/api.ts';
import type PlatformService from '../../../index.ts';
import type { AlertWindow } from '../../index.ts';

export function createAlertWindow(shell: DesktopApi, { logger }: PlatformService): AlertWindow {
  const report = (error: unknown) => logger.error('the alert window failed', { error });
  return {
    show: (alert) => void shell.alert.show(alert).catch(report),
    hide: () => void shell.alert.hide().catch(report),
    onAcknowledged: (handle) => void shell.on('acknowledged', handle),
  };
}
