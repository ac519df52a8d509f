/*
 * Opens the page that the call parameters name and handles what it returns. The result "menu"
 * opens a menu, also from within a menu, "stepClick" runs a function, and everything else ends the
 * workflow. Leaving a menu in another way leads back.
 */
import type { ModuleDefinition } from '../../../core/workflowDefinition';
import { finalStep, functionSteps, links, viewStep } from '../../../core/workflowTable';
import type { BaseVm } from '../../../viewmodel/baseVm';

/**
 * The result that opens a menu must carry this name, which selects the settings of the menu and
 * appears in its report.
 */
interface MenuInfo {
  menu: string;
}

/** Shows one page, which the parameters of its route name, and the menus that this page opens. */
export const singlepage: ModuleDefinition = {
  defineWorkflow: () => ({
    steps: [
      viewStep<BaseVm>('view', ({ callParams }) => callParams.view, {
        settingsName: ({ callParams }) => callParams.viewSettings,
      }),
      {
        ...viewStep<BaseVm>('menu', 'modules/menu', {
          settingsName: (viewmodel, _result, { menu }: MenuInfo) => viewmodel.getMenuSettings(menu),
          report: (_viewmodel, _result, { menu }: MenuInfo) => ({ values: [['menu', menu]] }),
        }),
        cloneWithInitialResult: true,
      },
      ...functionSteps({ stepClick: (_viewmodel, _result, { func }: { func(): unknown }) => func() }),
      finalStep,
    ],
    flow: links(
      ['start', 'every', 'view'],
      ['view', 'stepClick', 'stepClick'],
      ['stepClick', 'every', 'finish', 'prev'],
      [['view', 'menu'], 'menu', 'menu'],
      ['view', 'every', 'finish'],
      ['menu', 'every', 'prev'],
    ),
  }),
};
