import type { Locator, Page } from 'playwright-core';

/** A driver who uses the screens of the app. */
export class Driver {
  readonly screen = this.page.locator('.mox-page.mox-active-page');

  constructor(readonly page: Page) {}

  /** Waits until the app shows this step under this title. */
  async sees(step: string, title: string): Promise<void> {
    const { page } = this;
    await page.locator(`.mox-active-page[data-mox-step^="${step}"]`).getByText(title).first().waitFor();
    // For a moment, a new page ignores touches, because they may be meant for the page before it.
    await page.waitForFunction(() => document.elementFromPoint(200, 300)?.closest('.mox-active-page'));
  }

  /** Touches a cell of the footer, counted from 1. */
  touchCell = (number: number): Promise<void> =>
    this.screen
      .locator('.mox-footer-navbar a:visible')
      .nth(number - 1)
      .click();

  /** Touches the last cell, and waits for the step that it leads to. */
  async goesOn(step: string, title: string): Promise<void> {
    await this.touchCell(4);
    await this.sees(step, title);
  }

  /** Touches the first cell, and waits for the step that it leads back to. */
  async goesBack(step: string, title: string): Promise<void> {
    await this.touchCell(1);
    await this.sees(step, title);
  }

  touch = (text: string): Promise<void> => this.screen.getByText(text, { exact: true }).click();

  /** Touches the last cell of a row, which marks a defect. */
  marks = (text: string): Promise<void> => this.cellsOf(text).last().click();

  /** Returns the parts of a row that can be touched. */
  cellsOf(text: string): Locator {
    const row = this.screen.locator('.mox-row', { has: this.page.getByText(text, { exact: true }) });
    return row.first().locator('a:visible');
  }

  /** Goes from the check list to the items of an area. */
  async opens(area: string): Promise<void> {
    await this.touch(area);
    await this.sees('viewVehicleCheckListParts', area);
  }

  /** Goes from the items of an area to the check list. */
  leavesArea = (): Promise<void> => this.goesOn('viewVehicleCheckList', 'Departure checklist');

  async signs(): Promise<void> {
    const field = this.screen.locator('canvas:visible').first();
    await field.scrollIntoViewIfNeeded();
    const box = (await field.boundingBox())!;
    const { mouse } = this.page;
    await mouse.move(box.x + 30, box.y + 40);
    await mouse.down();
    for (let step = 1; step <= 12; step++)
      await mouse.move(box.x + 30 + step * 12, box.y + 30 + (step % 3) * 15);
    await mouse.up();
  }

  /** Goes from the first start to the main menu. */
  async setsUp(): Promise<void> {
    await this.sees('view', 'Privacy policy');
    await this.goesOn('view', 'Vehicle Check Contacts');
    await this.screen.getByPlaceholder('Name').fill('Erika Example');
    await this.screen.getByPlaceholder('E-Mail').fill('erika@fleet.example');
    await this.goesOn('mainpage', 'Main page');
  }

  /** Goes from the main menu to the vehicle page and fills it in. */
  async entersVehicle({ plate = 'ab-cd 123 ', trailer = '', mileage = '120000' } = {}): Promise<void> {
    await this.touch('Departure control');
    await this.sees('viewVehicleData', 'Vehicle data');
    const [vehicle, mileageField, trailerField] = await this.screen.locator('input:visible').all();
    await vehicle.fill(plate);
    await mileageField.fill(mileage);
    if (trailer) await trailerField.fill(trailer);
  }

  /** Goes from the main menu to the check list. */
  async startsCheck(entries?: { plate?: string; trailer?: string; mileage?: string }): Promise<void> {
    await this.entersVehicle(entries);
    await this.goesOn('viewVehicleCheckList', 'Departure checklist');
  }

  /** Signs the check and goes to the result page. Returns its text. */
  async signsOff(title = 'Departure check signature'): Promise<string> {
    await this.sees('viewSignature', title);
    await this.screen.getByPlaceholder('Driver name').fill('Erika Example');
    await this.signs();
    await this.goesOn('resultView', 'Departure check menu');
    return this.screen.locator('.mox-dialog').innerText();
  }
  /** Makes a check without defects, from the main menu back to it. */
  async checks(): Promise<void> {
    await this.startsCheck();
    await this.touchCell(4);
    await this.signsOff();
    await this.goesOn('mainpage', 'Main page');
  }
}
