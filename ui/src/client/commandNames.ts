export type CommandName =
    | 'lock_desktop_roster';
