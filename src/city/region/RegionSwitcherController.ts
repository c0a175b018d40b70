/*
 * Holds the selected tab and the search text, and derives from them the grouped regions of one tab
 * and the search results across both tabs.
 */
import { makeAutoObservable } from 'mobx';
import { findRegions, groupRegions, mainland, type NamedRegion, overseas } from './findRegions';

export type RegionTab = 'mainland' | 'overseas';

export class RegionSwitcherController {
  tab: RegionTab = 'mainland';
  text = '';

  constructor() {
    // `autoBind` lets the page pass `search` directly as an event handler.
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get query(): string {
    return this.text.trim();
  }

  get groups(): Map<string, NamedRegion[]> {
    return groupRegions(this.tab === 'mainland' ? mainland() : overseas());
  }

  /**
   * The selected tab doesn't limit the search. Mainland matches come before overseas ones.
   */
  get found(): NamedRegion[] {
    return findRegions(this.query, [...mainland(), ...overseas()]);
  }

  search(text: string): void {
    this.text = text;
  }

  select(tab: RegionTab): void {
    this.tab = tab;
  }
}
