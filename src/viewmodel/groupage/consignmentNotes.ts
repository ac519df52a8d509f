/*
 * Gets the consignment note of a task from the model, stores it as a file and has the device open
 * that file as a PDF.
 */
import { whileBusy } from '../../core/whileBusy';
import type { Task } from '../../model/data/groupage/taskTypes';
import type { GroupageVm } from '../groupageVm';

export const consignmentNotes = {
  /** Shows the consignment note of a task, if the back-end has one. */
  requestAndOpenECMR(task: Task): Promise<void> {
    return whileBusy(true, async () => {
      const content = await this.model.requestECMR(task);
      // Without content, `uri` is falsy as well, so the next check also stops before anything is
      // written.
      const uri = content && this.file.getDataUri('ecmr.pdf');
      if (!uri) return;
      await this.file.writeFile(uri, content);
      this.baseVm.software.launchApplicationByUri(uri, 'application/pdf');
    });
  },
} satisfies ThisType<GroupageVm>;
