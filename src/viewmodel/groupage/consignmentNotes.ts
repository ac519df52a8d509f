import { whileBusy } from '../../core/whileBusy';
import type { Task } from '../../model/data/groupage/tasks';
import type { GroupageVm } from '../groupageVm';

export const consignmentNotes = {
  /** Shows the note that the back-end has for a task, if it has one. */
  requestAndOpenECMR(task: Task): Promise<void> {
    return whileBusy(true, async () => {
      const content = await this.model.requestECMR(task);
      const uri = content && this.file.getDataUri('ecmr.pdf');
      if (!uri) return;
      await this.file.writeFile(uri, content);
      this.baseVm.software.launchApplicationByUri(uri, 'application/pdf');
    });
  },
} satisfies ThisType<GroupageVm>;
