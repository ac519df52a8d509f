/** One rule for each level of tour data: tours, stops, consignments and packages. */
export interface LevelRules {
  pro: string;
  tra: string;
  job: string;
  uni: string;
}

export function everyLevel(rule: string): LevelRules {
  return { pro: rule, tra: rule, job: rule, uni: rule };
}
