export type CommandName =
    | 'create_local_workspace'
    | 'find_workspace_slots_by_code'
    | 'get_workspace_status'
    | 'import_desktop_roster'
    | 'import_workspace_slot'
    | 'list_workspace_slots'
    | 'lock_desktop_roster'
    | 'open_desktop_roster'
    | 'open_workspace_slot';
