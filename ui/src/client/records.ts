// Written from the program's commands and records when it is built.

export interface Commands {
    accept_managed_workspace_handoff: { args: { operatorCode?: string | null }; answer: ManagedOperatorCodeStatus };
    apply_managed_roster_update: { args: { token: string; operatorCode: string }; answer: ManagedOperatorCodeStatus };
    can_prepare_managed_workspaces: { args: Record<string, never>; answer: boolean };
    compare_desktop_roster: { args: { packageText: string; transferCode: string }; answer: RosterComparison };
    complete_desktop_account_second_factor: { args: { code: string; recovery: boolean }; answer: AccountStatus; error: AccountError };
    configure_desktop_jumping: { args: { programId: string; expectedRevision: number; timing: 'electronic' | 'hand'; timeAllowed: string[] }; answer: ResultsView };
    confirm_desktop_draw_lan: { args: { address: string; code: string; programId: string; revision: number; leaseId: string; reason: string }; answer: LanDrawResponse };
    confirm_desktop_jumping_sync: { args: { programId: string; performanceId: string; command: JumpingSyncConfirm }; answer: ResultsView };
    confirm_managed_draw_lan: { args: { address: string; code: string; programId: string; revision: number; leaseId: string; reason: string }; answer: LanDrawResponse };
    confirm_managed_web_draw: { args: { programId: string; decision: 'desktop' | 'web'; reason: string }; answer: ManagedWebDraw };
    create_local_workspace: { args: { name: string }; answer: WorkspaceSummary };
    create_managed_lan_invite: { args: Record<string, never>; answer: ManagedLanInviteCode };
    desktop_jumping_sync_status: { args: { programId: string }; answer: JumpingSyncStatus };
    desktop_score_sync_status: { args: Record<string, never>; answer: ScoreSyncState };
    download_desktop_account_package: { args: { competitionId: string }; answer: AccountPackage; error: AccountError };
    exchange_managed_dressage_scores: { args: Record<string, never>; answer: ManagedScoreExchangeResult };
    exchange_managed_jumping_scores: { args: Record<string, never>; answer: ManagedScoreExchangeResult };
    exchange_managed_scores_automatically: { args: { discipline: 'dressage' | 'jumping' }; answer: ManagedScoreExchangeResult };
    export_desktop_draw: { args: { programId: string; revision: number }; answer: SavedFileLocation };
    export_desktop_jumping_sync: { args: Record<string, never>; answer: string };
    export_desktop_roster_update: { args: { packageText: string; transferCode: string; token: string }; answer: SavedFileLocation };
    export_desktop_score_sync: { args: Record<string, never>; answer: ScoreSyncExport };
    find_workspace_slots_by_code: { args: { transferCode: string }; answer: WorkspaceSlotMatch[] };
    generate_managed_operator_code: { args: Record<string, never>; answer: string };
    get_desktop_account: { args: Record<string, never>; answer: AccountStatus; error: AccountError };
    get_desktop_account_competition_access: { args: { competitionId: string }; answer: AccountAccess; error: AccountError };
    get_desktop_draw: { args: { programId: string }; answer: ProgramDraw };
    get_desktop_draw_lan_coordinator: { args: Record<string, never>; answer: DrawLanAccess | null };
    get_desktop_draw_lan_failover_state: { args: Record<string, never>; answer: DrawLanFailoverState };
    get_desktop_draw_lan_status: { args: Record<string, never>; answer: DrawLanEndpoint | null };
    get_desktop_jumping_cloud: { args: Record<string, never>; answer: WebExchangeStatus };
    get_desktop_jumping_lan: { args: Record<string, never>; answer: ScoreLanStatus };
    get_desktop_readiness: { args: Record<string, never>; answer: Readiness };
    get_desktop_result_history: { args: { programId: string; performanceId: string }; answer: SavedResult[] };
    get_desktop_results: { args: { programId: string }; answer: ResultsView };
    get_desktop_score_cloud: { args: Record<string, never>; answer: WebExchangeStatus };
    get_desktop_score_lan: { args: Record<string, never>; answer: ScoreLanStatus };
    get_last_entry: { args: Record<string, never>; answer: number | null };
    get_managed_draw_lan_status: { args: Record<string, never>; answer: DrawLanEndpoint | null };
    get_managed_lan_state: { args: Record<string, never>; answer: ManagedLanReadiness };
    get_managed_web_draw_cache: { args: { programId: string }; answer: ManagedWebDraw };
    get_workspace_status: { args: Record<string, never>; answer: WorkspaceSummary };
    import_desktop_jumping_sync: { args: Uint8Array; answer: number };
    import_desktop_roster: { args: { packageText: string; transferCode: string }; answer: WorkspaceRosterStatus };
    import_desktop_score_sync: { args: Uint8Array; answer: ScoreSyncImport };
    import_workspace_slot: { args: { packageText: string; transferCode: string }; answer: WorkspaceSlotOpening };
    keep_desktop_draw_lan_coordinator: { args: { coordinator?: DrawLanAccess | null }; answer: null };
    list_copy_dates: { args: Record<string, never>; answer: CopyDates[] };
    list_desktop_draw_lan_confirmed: { args: Record<string, never>; answer: DrawLanConfirmed[] };
    list_managed_draw_lan_confirmed: { args: Record<string, never>; answer: DrawLanConfirmed[] };
    list_managed_workspaces: { args: Record<string, never>; answer: ManagedWorkspaceEntry[] };
    list_workspace_slots: { args: Record<string, never>; answer: WorkspaceSlotSummary[] };
    lock_desktop_roster: { args: Record<string, never>; answer: null };
    login_desktop_account: { args: { channel: string; email: string; password: string }; answer: AccountStatus; error: AccountError };
    logout_desktop_account: { args: Record<string, never>; answer: AccountStatus; error: AccountError };
    open_desktop_backup_folder: { args: Record<string, never>; answer: null };
    open_desktop_jumping_sync_folder: { args: Record<string, never>; answer: null };
    open_desktop_report_folder: { args: Record<string, never>; answer: null };
    open_desktop_roster: { args: { transferCode: string }; answer: Roster };
    open_desktop_score_sync_folder: { args: Record<string, never>; answer: null };
    open_managed_workspace: { args: { slotId: string; operatorCode: string }; answer: ManagedWorkspaceOpening };
    open_workspace_slot: { args: { slotId: string; transferCode: string }; answer: WorkspaceSlotOpening };
    poll_desktop_draw_lan_confirmed: { args: { address: string; code: string; programId: string; replaceOrders?: boolean | null }; answer: DrawLanConfirmed | null; error: DrawLanRefusal };
    poll_managed_draw_lan_confirmed: { args: { address: string; code: string; programId: string; replaceOrders?: boolean | null }; answer: DrawLanConfirmed | null; error: DrawLanRefusal };
    prepare_desktop_draw_lan_reserve: { args: Uint8Array; answer: DrawLanFailoverState };
    prepare_desktop_report: { args: { selection: ReportSelection }; answer: ReportPreview };
    prepare_managed_roster_update: { args: Record<string, never>; answer: RosterUpdatePreview };
    prepare_managed_workspace: { args: { competitionId: string; channel: string; operatorCode?: string | null }; answer: ManagedOperatorCodeStatus };
    preview_desktop_draw: { args: { programId: string; proposal: DrawProposal }; answer: DrawPreview };
    preview_desktop_draw_lan: { args: { address: string; code: string; programId: string; revision: number }; answer: LanDrawResponse };
    preview_desktop_roster_update: { args: { packageText: string; transferCode: string }; answer: RosterUpdatePreview };
    preview_managed_draw_lan: { args: { address: string; code: string; programId: string; revision: number }; answer: LanDrawResponse };
    preview_managed_web_draw: { args: { programId: string; localRevision: number }; answer: ManagedWebDraw };
    preview_managed_workspace_restore: { args: Uint8Array; answer: ManagedRestorePreview };
    promote_desktop_draw_lan_reserve: { args: { address: string; isolatedConfirmed: boolean }; answer: DrawLanEndpoint; error: DrawLanRefusal };
    receive_desktop_draw_lan_rearm: { args: Uint8Array; answer: DrawLanFailoverState };
    receive_desktop_draw_lan_return: { args: Uint8Array; answer: DrawLanFailoverState };
    redeem_managed_lan_invite: { args: { channel: string; code: string; operatorCode: string }; answer: ManagedOperatorCodeStatus };
    refresh_desktop_account: { args: Record<string, never>; answer: AccountStatus; error: AccountError };
    refresh_managed_lan_permit: { args: Record<string, never>; answer: ManagedLanReadiness };
    refresh_managed_web_draw: { args: { programId: string }; answer: ManagedWebDraw };
    refresh_managed_workspace: { args: Record<string, never>; answer: ManagedWorkspaceState };
    release_desktop_draw_lan: { args: { address: string; code: string; programId: string; leaseId: string }; answer: LanDrawResponse };
    release_desktop_draw_lan_return: { args: { request: string; confirmed: boolean }; answer: SavedFileLocation };
    release_managed_draw_lan: { args: { address: string; code: string; programId: string; leaseId: string }; answer: LanDrawResponse };
    release_managed_web_draw: { args: { programId: string }; answer: ManagedWebDraw };
    renew_managed_workspace: { args: { slotId: string; operatorCode: string }; answer: ManagedOperatorCodeStatus };
    request_desktop_draw_lan_return: { args: Record<string, never>; answer: string };
    resolve_desktop_score_sync: { args: { command: ScoreSyncResolution }; answer: ScoreSyncState };
    restore_desktop_backup: { args: Uint8Array; answer: WorkspaceRosterStatus };
    restore_desktop_draw_lan_reserve_backup: { args: Uint8Array; answer: DrawLanFailoverState };
    restore_managed_workspace_backup: { args: Uint8Array; answer: ManagedOperatorCodeStatus };
    restore_workspace_slot: { args: Uint8Array; answer: WorkspaceSlotOpening };
    resume_managed_workspace_handoff: { args: { slotId: string; previousOperatorCode: string; operatorCode?: string | null }; answer: ManagedOperatorCodeStatus };
    save_desktop_backup: { args: Record<string, never>; answer: SavedFileLocation };
    save_desktop_draw: { args: { programId: string; proposal: DrawProposal; token: string; reason?: string | null; replaceConfirmed: boolean }; answer: ProgramDraw };
    save_desktop_draw_lan_rearm: { args: Record<string, never>; answer: SavedFileLocation };
    save_desktop_draw_lan_reserve_backup: { args: Record<string, never>; answer: SavedFileLocation };
    save_desktop_report_pdf: { args: { selection: ReportSelection; token: string }; answer: SavedFileLocation };
    save_desktop_report_xlsx: { args: { selection: ReportSelection; token: string; bytesBase64: string }; answer: SavedFileLocation };
    save_desktop_result: { args: { programId: string; performanceId: string; command: ResultSaveCommand }; answer: ResultsView };
    save_managed_workspace_backup: { args: Record<string, never>; answer: SavedFileLocation };
    start_desktop_draw_lan: { args: { address: string; replaceOrders?: boolean | null; adoptOrders?: boolean | null }; answer: DrawLanEndpoint; error: DrawLanRefusal };
    start_desktop_draw_lan_protected: { args: { address: string; reserveAddress: string; reserveCode: string; replaceOrders?: boolean | null }; answer: DrawLanEndpoint; error: DrawLanRefusal };
    start_desktop_draw_lan_relay: { args: { address: string }; answer: DrawLanEndpoint; error: DrawLanRefusal };
    start_desktop_jumping_cloud: { args: { origin: string; token: string }; answer: WebExchangeStatus };
    start_desktop_jumping_lan: { args: { mode: 'host' | 'peer'; address: string }; answer: ScoreLanStatus };
    start_desktop_score_cloud: { args: { origin: string; token: string }; answer: WebExchangeStatus };
    start_desktop_score_lan: { args: { mode: 'host' | 'peer'; address: string }; answer: ScoreLanStatus };
    start_managed_draw_lan: { args: { address: string; replaceOrders?: boolean | null; adoptOrders?: boolean | null }; answer: DrawLanEndpoint; error: DrawLanRefusal };
    stop_desktop_draw_lan: { args: Record<string, never>; answer: null };
    stop_desktop_jumping_cloud: { args: Record<string, never>; answer: WebExchangeStatus };
    stop_desktop_jumping_lan: { args: Record<string, never>; answer: ScoreLanStatus };
    stop_desktop_score_cloud: { args: Record<string, never>; answer: WebExchangeStatus };
    stop_desktop_score_lan: { args: Record<string, never>; answer: ScoreLanStatus };
    stop_managed_draw_lan: { args: Record<string, never>; answer: null };
}

export type ErrorCode =
    | 'invalid_name'
    | 'workspace_exists'
    | 'workspace_busy'
    | 'workspace_changed'
    | 'managed_access_denied'
    | 'managed_grant_expired'
    | 'managed_grant_revision_changed'
    | 'managed_access_unavailable'
    | 'managed_exchange_upgrade_required'
    | 'managed_operator_code_invalid'
    | 'storage_unavailable'
    | 'invalid_transfer_code'
    | 'invalid_roster_package'
    | 'unsupported_roster_version'
    | 'roster_different_competition'
    | 'roster_conflict'
    | 'roster_not_imported'
    | 'roster_platform_unavailable'
    | 'draw_locked'
    | 'draw_program_invalid'
    | 'draw_unavailable'
    | 'draw_input_invalid'
    | 'draw_constraints_failed'
    | 'draw_time_invalid'
    | 'draw_stale'
    | 'draw_confirmation_required'
    | 'draw_revision_not_found'
    | 'draw_export_unprepared'
    | 'draw_lan_busy'
    | 'draw_lan_lease_expired'
    | 'draw_lan_conflict'
    | 'results_unavailable'
    | 'results_input_invalid'
    | 'results_incomplete'
    | 'results_stale'
    | 'results_setup_required'
    | 'results_setup_locked'
    | 'results_correction_required'
    | 'score_sync_invalid'
    | 'score_sync_export_too_large'
    | 'score_sync_pending'
    | 'score_sync_stale'
    | 'jumping_sync_invalid'
    | 'jumping_sync_export_too_large'
    | 'jumping_sync_pending'
    | 'jumping_sync_stale'
    | 'jumping_sync_setup_mismatch'
    | 'report_invalid_selection'
    | 'report_unavailable'
    | 'report_stale'
    | 'report_writing_failed'
    | 'backup_invalid'
    | 'backup_destination_not_empty'
    | 'backup_writing_failed';

export type AccountAccess = {
    export: boolean;
    secondFactorRequired: boolean;
};

export type AccountCompetition = {
    id: string;
    name: string;
    status: 'draft' | 'published' | 'registration_open' | 'registration_closed' | 'in_progress' | 'finished' | 'cancelled';
    startsOn: string;
    endsOn: string;
    venue: string | null;
};

export type AccountError = 'busy' | 'invalid_input' | 'rejected' | 'unavailable' | 'invalid_response' | 'sign_in_required' | 'access_denied' | 'rate_limited' | 'roster_stale';

export type AccountPackage = {
    packageText: string;
    transferCode: string;
};

export type AccountStatus =
    | { kind: 'signedOut'; logoutConfirmed: boolean | null; }
    | { kind: 'secondFactor'; channel: 'production' | 'test'; recoveryAvailable: boolean; }
    | { kind: 'connected'; channel: 'production' | 'test'; name: string; secondFactorPassed: boolean; competitions: AccountCompetition[]; }
    | { kind: 'offline'; channel: 'production' | 'test'; };

export type ConfirmedDraw = {
    revision: number;
    list: DrawList;
    settings: DrawProposal;
    isOwn?: boolean;
};

export type CopyDates = {
    id: string;
    lastEntryAt: number | null;
    arrivedAt: number | null;
};

export type DrawBreak = {
    afterPosition: number;
    durationSeconds: number;
};

export type DrawItem = {
    performanceId: string;
    position: number;
    startNumber: string | null;
    startsAt: string | null;
};

export type DrawLanAccess = {
    address: string;
    code: string;
};

export type DrawLanChanges = {
    adopting: string[];
    replacing: string[];
    vanishing?: string[];
};

export type DrawLanConfirmed = {
    programId: string;
    revision: number;
    list: DrawList;
    settings: DrawProposal;
};

export type DrawLanEndpoint = {
    address: string;
    code: string;
    mode: 'normal' | 'protected' | 'relay' | 'promoted';
    isUnused?: boolean;
};

export type DrawLanFailoverState = {
    protectedPrimary: boolean;
    reserve: 'none' | 'prepared' | 'paired' | 'promoted';
    awaitingReturn: boolean;
    retired: boolean;
    returned: boolean;
    rearming: boolean;
    replacesPrimary?: boolean;
    ordersAtStake?: string[];
};

export type DrawLanRefusal = {
    code: ErrorCode;
    message: string;
    replaceOrders?: boolean;
    changes?: DrawLanChanges;
};

export type DrawLanRelayProof = {
    coordinatorId: string;
    reserveId: string;
    seedDigest: string;
};

export type DrawList = {
    source: 'imported' | 'generated' | 'manual';
    items: DrawItem[];
    importedRevision: number | null;
    seed: string | null;
    uniform: boolean | null;
    finishesAt: string | null;
    coreVersion: string | null;
};

export type DrawPreview = {
    proposal: DrawProposal;
    list: DrawList;
    token: string;
};

export type DrawProposal = {
    expectedRevision: number;
    minRiderGap: number;
    minHorseGap: number;
    schedule: DrawSchedule | null;
    order: string[] | null;
    seed: string | null;
};

export type DrawRow = {
    performanceId: string;
    entryIds: string[];
    startNumber: string | null;
};

export type DrawSchedule = {
    startTime: string;
    durationSeconds: number;
    breaks: DrawBreak[];
};

export type DressageRecord = {
    disposition: 'score' | 'eliminated' | 'withdrawn';
    reason: 'retired' | 'veterinary_rejection' | 'other' | null;
    schemeErrors: number;
    technicalErrors: number;
};

export type JudgeAssignment = {
    id: string;
    position: 'C' | 'H' | 'B' | 'E' | 'M' | 'JURY';
    judgePersonId: string;
    judgeName: string;
};

export type JumpDecision = {
    disposition: 'score' | 'retired' | 'eliminated';
    reason: string | null;
};

export type JumpPhase = {
    elapsed: string | null;
    knockdowns: number | null;
    waterFaults: number | null;
    disobediences: number | null;
    fallen: boolean | null;
};

export type JumpingSetup = {
    revision: number;
    timing: 'electronic' | 'hand';
    timeAllowed: string[];
    timeLimits: string[];
    elapsedStep: string;
};

export type JumpingSyncConfirm = {
    token: string;
    operationId: string | null;
    expectedRevision: number;
    expectedSetupRevision: number;
    operatorName: string;
    reason: string | null;
};

export type JumpingSyncRow = {
    performanceId: string;
    token: string;
    conflicted: boolean;
    variants: JumpingSyncVariant[];
};

export type JumpingSyncStatus = {
    rows: JumpingSyncRow[];
};

export type JumpingSyncVariant = {
    operationId: string | null;
    local: boolean;
    setup: JumpingSetup;
    setupMatches: boolean;
    input: ResultInput;
};

export type LanDrawCursor = {
    coordinatorId: string;
    revision: number;
    token: string;
};

export type LanDrawResponse =
    | { kind: 'preview'; leaseId: string; validForSeconds: number; current: DrawList | null; proposed: DrawList; }
    | { kind: 'saved'; revision: number; }
    | { kind: 'released'; }
    | { kind: 'confirmed_snapshot'; snapshot: LanDrawSnapshot | null; }
    | { kind: 'relay_ready'; proof: DrawLanRelayProof; };

export type LanDrawSnapshot = {
    programId: string;
    cursor: LanDrawCursor;
    proposal: DrawProposal;
    list: DrawList;
};

export type ManagedAccessStatus = {
    mode: 'working' | 'handoff';
    checkedAt: number;
    expiresAt: number;
};

export type ManagedLanInviteCode = {
    code: string;
    expiresAt: number;
};

export type ManagedLanReadiness = {
    ready: boolean;
    canCoordinate: boolean;
    canRefresh: boolean;
};

export type ManagedOperatorCodeStatus = {
    slotId: string;
    operatorCode: string | null;
    checkedAt: number;
    expiresAt: number;
};

export type ManagedRestorePreview = {
    confirmation: string;
    currentCopy: 'same' | 'different' | 'unavailable';
};

export type ManagedScoreExchangeResult = {
    received: number;
    completedAt: number;
};

export type ManagedWebDraw = {
    current: WebDrawRevision | null;
    webStale: boolean;
    review: WebDrawReview | null;
};

export type ManagedWorkspaceEntry = {
    id: string;
    unavailable: boolean;
};

export type ManagedWorkspaceOpening = {
    slotId: string;
    epoch: string;
    status: WorkspaceSummary;
    roster: Roster;
    access: ManagedAccessStatus;
};

export type ManagedWorkspaceState =
    | { kind: 'closed'; }
    | { kind: 'active'; epoch: string; access: ManagedAccessStatus; verification: 'confirmed' | 'unavailable'; };

export type OfficeDraw = {
    inForce: ConfirmedDraw | null;
    overrulesSaved: boolean;
    hasCoordinated: boolean;
    isRestored?: boolean;
};

export type ProgramDraw = {
    revision: number;
    rows: DrawRow[];
    current: DrawList | null;
    settings: DrawProposal | null;
    office?: OfficeDraw;
};

export type ProgramReadiness = {
    programId: string;
    name: string;
    admittedCount: number;
    hasStartList: boolean;
    judgingReady: boolean;
    timingReady: boolean | null;
    savedResultCount: number;
};

export type Readiness = {
    appVersion: string;
    schemaVersion: number;
    programs: ProgramReadiness[];
};

export type ReportColumn = {
    heading: string;
    group: string | null;
    width: number;
};

export type ReportDocument = {
    kind: 'master_list' | 'start_list' | 'coordinator_start_list' | 'technical_results' | 'final_protocol';
    title: string;
    headings: string[];
    warnings: string[];
    preliminary: boolean;
    mark?: string;
    sheetHeading?: string;
    sections: ReportSection[];
};

export type ReportPreview = {
    token: string;
    model: ReportDocument;
};

export type ReportRow = {
    cells: string[];
    entryIds: string[];
    performanceId: string | null;
    resultRevision: number | null;
};

export type ReportSection = {
    heading: string;
    programId: string;
    classId: string | null;
    judgingRevisionId: string | null;
    notes: string[];
    columns: ReportColumn[];
    rows: ReportRow[];
};

export type ReportSelection = {
    kind: 'master_list' | 'start_list' | 'coordinator_start_list' | 'technical_results' | 'final_protocol';
    programId: string | null;
    classId: string | null;
};

export type ResultElement = {
    id: string;
    label: string;
    sourceNumber: string;
    maxMark: string;
    markStep: string;
    coefficient: string;
};

export type ResultInput =
    | { discipline: 'dressage'; sheets: ResultSheet[]; officialRecord: DressageRecord | null; }
    | { discipline: 'show_jumping'; phases: JumpPhase[]; decision: JumpDecision | null; };

export type ResultMark = {
    elementId: string;
    mark: string | null;
};

export type ResultPlace = {
    classId: string;
    entryId: string;
    place: number | null;
    shared: boolean;
};

export type ResultProfile = {
    discipline: 'dressage' | 'show_jumping';
    label: string;
    elements: ResultElement[];
    phaseCount: number;
    assignments: JudgeAssignment[];
    decisionAssignmentId: string;
};

export type ResultRow = {
    performanceId: string;
    entryIds: string[];
    position: number | null;
    startNumber: string | null;
    current: SavedResult | null;
};

export type ResultSaveCommand = {
    expectedRevision: number;
    expectedSetupRevision: number | null;
    input: ResultInput;
    paperConfirmed: boolean;
    operatorName: string | null;
    reason: string | null;
};

export type ResultSheet = {
    assignmentId: string;
    marks: ResultMark[];
};

export type ResultSummary = {
    status: 'finished' | 'eliminated' | 'withdrawn';
    finalPercentage: string | null;
    medianPercentage: string | null;
    meanScore: string | null;
    maxMeanScore: string | null;
    totalFaults: string | null;
    rankingTime: string | null;
};

export type ResultsView = {
    profile: ResultProfile;
    jumpingSetup: JumpingSetup | null;
    rows: ResultRow[];
    places: ResultPlace[];
    office?: OfficeDraw;
};

export type Roster = {
    exportId: string;
    exportedAt: string;
    abiVersion: string;
    coreVersion: string;
    competition: RosterCompetition;
    programs: RosterProgram[];
    entries: RosterEntry[];
};

export type RosterChange = {
    id: string;
    kind: 'added' | 'removed' | 'changed';
    previous: string | null;
    incoming: string | null;
    fields: string[];
};

export type RosterClass = {
    id: string;
    name: string;
    isTeam: boolean;
};

export type RosterComparison = {
    currentVersion: string;
    incomingVersion: string;
    currentExportedAt: string;
    incomingExportedAt: string;
    competition: RosterChange | null;
    programs: RosterChange[];
    entries: RosterChange[];
    starts: RosterChange[];
};

export type RosterCompetition = {
    id: string;
    name: string;
    timezone: string;
    startsOn: string;
    endsOn: string;
    rosterVersion: string;
};

export type RosterDraw = {
    id: string;
    revision: number;
    sourceVersion: string;
    items: RosterStart[];
};

export type RosterEntry = {
    id: string;
    programId: string;
    classId: string;
    performanceId: string | null;
    athleteId: string;
    athleteName: string;
    horseId: string;
    horseName: string;
    teamName: string | null;
};

export type RosterJudging = {
    id: string;
    revision: number;
    coreVersion: string;
    profileId: string;
    profileVersion: number;
    assignments: JudgeAssignment[];
};

export type RosterProfile = {
    schemaVersion: number;
    profileId: string;
    profileVersion: number;
};

export type RosterProgram = {
    id: string;
    testId: string;
    name: string;
    discipline: 'dressage' | 'show_jumping' | 'eventing';
    day: string;
    arena: string | null;
    startsAt: string | null;
    orderInDay: number | null;
    regulationRevisionId: string | null;
    classes: RosterClass[];
    profile: RosterProfile | null;
    judging: RosterJudging | null;
    draw: RosterDraw | null;
};

export type RosterStart = {
    performanceId: string;
    position: number;
    startNumber: string | null;
    startsAt: string | null;
};

export type RosterUpdateBlocker = {
    kind: 'competition' | 'older_export' | 'core_version' | 'programs' | 'program' | 'judging' | 'classes' | 'entry' | 'existing_performance' | 'incoming_start' | 'imported_starts' | 'pending_scores' | 'pending_jumping' | 'lan_draw' | 'no_additions';
    id: string | null;
};

export type RosterUpdatePreview = {
    comparison: RosterComparison;
    blockers: RosterUpdateBlocker[];
    addedEntries: number;
    addedClasses: number;
    token: string;
};

export type SavedFileLocation = {
    filename: string;
    directory: string;
};

export type SavedResult = {
    revision: number;
    input: ResultInput;
    paperConfirmed: boolean;
    operatorName: string | null;
    reason: string | null;
    summary: ResultSummary | null;
};

export type ScoreCell = {
    programId: string;
    programLabel: string;
    performanceId: string;
    pairLabel: string;
    assignmentId: string;
    judgeLabel: string;
    elementId: string;
    elementLabel: string;
    versions: (string | null)[];
    localMark?: string | null;
    conflicted: boolean;
    revision: string;
};

export type ScoreLanStatus = {
    mode: 'host' | 'peer' | null;
    address: string | null;
    state: 'stopped' | 'waiting' | 'connecting' | 'connected' | 'unavailable';
    received: number;
    revision: number;
    lastSuccessfulAt: number | null;
    message: string | null;
};

export type ScoreSyncExport = {
    fileName: string;
    path: string;
    operationCount: number;
};

export type ScoreSyncImport = {
    added: number;
    duplicates: number;
    state: ScoreSyncState;
};

export type ScoreSyncResolution = {
    programId: string;
    performanceId: string;
    assignmentId: string;
    elementId: string;
    revision: string;
    mark: string | null;
};

export type ScoreSyncState = {
    operationCount: number;
    cells: ScoreCell[];
};

export type WebDrawAttempt = {
    decision: 'desktop' | 'web';
    reason: string;
};

export type WebDrawItem = {
    performanceId: string;
    position: number;
    startsAt: string | null;
};

export type WebDrawReview = {
    localRevision: number;
    items: WebDrawItem[];
    conflict: boolean;
    canSendDesktop: boolean;
    expiresAt: string;
    attempt: WebDrawAttempt | null;
};

export type WebDrawRevision = {
    id: string;
    revision: number;
    items: WebDrawItem[];
};

export type WebExchangeStatus = {
    state: 'stopped' | 'connecting' | 'connected' | 'unavailable' | 'denied';
    received: number;
    revision: number;
    lastSuccessfulAt: number | null;
    message: string | null;
};

export type Workspace = {
    name: string;
};

export type WorkspaceRosterStatus = {
    status: WorkspaceSummary;
    roster: Roster;
};

export type WorkspaceSlotMatch = {
    id: string;
    name: string;
    startsOn: string;
    endsOn: string;
};

export type WorkspaceSlotOpening = {
    slotId: string;
    epoch: string;
    status: WorkspaceSummary;
    roster: Roster;
};

export type WorkspaceSlotSummary = {
    id: string;
    rosterImported: boolean;
    unavailable?: boolean;
};

export type WorkspaceSummary = {
    schemaVersion: number;
    workspace: Workspace | null;
    operationCount: number;
    rosterImported: boolean;
};
