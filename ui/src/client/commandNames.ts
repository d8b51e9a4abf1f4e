export type CommandName =
    | 'create_local_workspace'
    | 'get_workspace_status'
    | 'lock_desktop_roster';
