// Written by ./dev build from the records and methods of the backend.

export type AdaptProposal = {
    target_kind: PieceKind;
    audience: Audience;
    units: PublicationUnit[];
    check: VariantCheck;
    model: string;
};

export type Affiliation = {
    organization: string;
    role: string | null;
    department: string | null;
    start_year: number | null;
    end_year: number | null;
    origin: DataOrigin;
};

export type AffiliationInput = {
    organization: string;
    role?: string | null;
    department?: string | null;
    start_year?: number | null;
    end_year?: number | null;
    origin: DataOrigin;
};

export type AiLinkProposal = {
    claim_id: string;
    source_id: string;
    relation: EvidenceRelation;
    rationale: string;
    was_removed?: boolean | null;
};

export type AiLinksPrepareArgs = {
    piece_id?: string | null;
    script_id?: string | null;
    extra_source_ids?: string[];
};

export type AiProviderKind = "ANTHROPIC" | "MISTRAL" | "OPENAI_COMPATIBLE";

export type AiRequest = {
    project_id?: string | null;
    system?: string;
    user: string;
    untrusted?: UntrustedSection[];
    instruction?: string | null;
    output_schema?: unknown | null;
    side_fields?: unknown;
    source_ids?: string[];
    max_output_tokens?: number;
    task: AiTask;
};

export type AiRequestPreview = {
    provider: AiProviderKind;
    model: string;
    destination_host: string;
    payload_text: string;
    payload_sha256: string;
    payload_chars: number;
    estimated_input_tokens: number;
    estimated_cost: number | null;
    critical_findings_pending: number;
    covered_by_consent_id: string | null;
    sendable: boolean;
    block_reasons: string[];
};

export type AiResponse = {
    estimated_cost: number | null;
    model: string;
    text: string;
    stop_reason: string;
    output: unknown | null;
    latency_ms: number;
    input_tokens: number;
    output_tokens: number;
    provider_kind: AiProviderKind;
};

export type AiTask = "SCRIPT_DRAFT" | "HOOK_ALTERNATIVES" | "REWRITE" | "PLATFORM_ADAPTATION" | "CLIP_PROPOSAL" | "CLAIM_EXTRACTION" | "CLAIM_CHECK" | "HARD_QUESTIONS" | "COMMENT_REPLY" | "TOPIC_ANALYSIS" | "SUMMARY" | "EDIT_ASSISTANT";

export type AlertAckArgs = {
    id: string;
    note?: string;
    mark_consensus_change?: boolean;
};

export type AlertCounts = {
    pending: number;
    reviewed: number;
};

export type AlertKind = "RETRACTION" | "CORRECTION" | "EXPRESSION_OF_CONCERN" | "PUBLISHED_VERSION_OF_PREPRINT" | "NEW_POTENTIALLY_RELEVANT_ARTICLE" | "DEMONSTRATED_CONSENSUS_CHANGE";

export type AllowedHost = {
    host: string;
    category: EgressCategory;
};

export type AnalysisStatus = {
    asr: Capability;
    asr_cloud: Capability;
    transcription_mode: TranscriptionMode;
    prompter: Capability;
    vad: Capability;
    diarization: Capability;
    default_model_id: string | null;
    worker_present: boolean;
    remote_ai_for_clips: boolean;
};

export type AppError = {
    code: ErrorCode;
    message: string;
    detail?: string | null;
    recovery?: string | null;
    retryable: boolean;
    remedy?: Remedy | null;
};

export type ApplyOrcidArgs = {
    import: OrcidImportInput;
    apply_name: boolean;
    apply_affiliations: boolean;
};

export type AreaLookupArgs = {
    label: string;
    search_term?: string | null;
};

export type AreaLookupResult = {
    label: string;
    kind: FocusAreaKind;
    specialty: Specialty | null;
    outcome: ProviderOutcome;
    message: string | null;
    groups: MeshLookupGroup[];
    retrieved_at: string;
};

export type AreaView = {
    area: FocusArea;
    mesh_status: MeshStatus;
    mesh_details: MeshDescriptor[];
    strategies: StrategyView[];
    search_term: string | null;
};

export type AreasState = {
    occupation: string;
    onboarding_completed_at: string | null;
    areas: AreaView[];
    offline_mode: boolean;
};

export type AskedPiece = {
    revision: number;
    version: number;
    visual: VisualIdentityInput;
};

export type AspectPreset = "VERTICAL9X16" | "SQUARE1X1" | "PORTRAIT4X5" | "HORIZONTAL16X9";

export type Asset = {
    id: string;
    project_id: string | null;
    class: AssetClass;
    kind: AssetKind;
    path: string;
    size_bytes: number;
    sha256: string | null;
    mime: string | null;
    duration_ms: number | null;
    width: number | null;
    height: number | null;
    derived_from: string | null;
    license: string | null;
    present: boolean;
    created_at: string;
};

export type AssetClass = "ORIGINAL" | "PROXY" | "DERIVED" | "EXPORT" | "IMPORTED";

export type AssetClassUsage = {
    class: string;
    count: number;
    bytes: number;
    missing: number;
};

export type AssetKind = "VIDEO" | "AUDIO" | "IMAGE" | "SUBTITLE" | "DOCUMENT" | "WAVEFORM" | "MANIFEST" | "TRANSCRIPT" | "SLIDES" | "FONT" | "OTHER";

export type AssetLicense = {
    resource: string;
    license: string;
    source_url: string | null;
};

export type AssetLicenseInput = {
    resource: string;
    license: string;
    source_url?: string | null;
};

export type AssistantApplyArgs = {
    edl: EditDecisionListInput;
    proposals: AssistantProposalInput[];
};

export type AssistantApplyResult = {
    edl: EditDecisionList;
    applied: string[];
    skipped: AssistantRejection[];
};

export type AssistantCancelResult = {
    in_flight: boolean;
};

export type AssistantMode = "OFFLINE" | "AI";

export type AssistantOpKind = "CHAPTER" | "TRANSITION" | "CONTEXT_CARD" | "SUBTITLE_EMPHASIS" | "CITATION_LABEL" | "ZOOM_EMPHASIS" | "CUT" | "LOWER_THIRD" | "REGION_HIGHLIGHT" | "SECTION_FRAME";

export type AssistantParams = 
    | { type: "CHAPTER" } & ChapterParams
    | { type: "TRANSITION" } & TransitionParams
    | { type: "CONTEXT_CARD" } & ContextCardParams
    | { type: "SUBTITLE_EMPHASIS" } & SubtitleEmphasisParams
    | { type: "CITATION_LABEL" } & CitationLabelParams
    | { type: "ZOOM_EMPHASIS" } & ZoomEmphasisParams
    | { type: "CUT" } & CutParams
    | { type: "LOWER_THIRD" } & LowerThirdParams
    | { type: "REGION_HIGHLIGHT" } & RegionHighlightParams
    | { type: "SECTION_FRAME" } & SectionFrameParams;

export type AssistantParamsInput = 
    | { type: "CHAPTER" } & ChapterParams
    | { type: "TRANSITION" } & TransitionParams
    | { type: "CONTEXT_CARD" } & ContextCardParams
    | { type: "SUBTITLE_EMPHASIS" } & SubtitleEmphasisParams
    | { type: "CITATION_LABEL" } & CitationLabelParamsInput
    | { type: "ZOOM_EMPHASIS" } & ZoomEmphasisParams
    | { type: "CUT" } & CutParams
    | { type: "LOWER_THIRD" } & LowerThirdParamsInput
    | { type: "REGION_HIGHLIGHT" } & RegionHighlightParams
    | { type: "SECTION_FRAME" } & SectionFrameParams;

export type AssistantPrepareResult = {
    available: boolean;
    reason: string | null;
    pending: PendingAiRequest | null;
    sentences: number;
    sources: number;
    screen_elements: number;
    clicks: number;
};

export type AssistantProposal = {
    id: string;
    kind: AssistantOpKind;
    range: TimeRange;
    session_range: TimeRange;
    summary: string;
    rationale: string;
    params: AssistantParams;
    needs_manual_review: boolean;
};

export type AssistantProposalInput = {
    id: string;
    kind: AssistantOpKind;
    range: TimeRange;
    session_range: TimeRange;
    summary: string;
    rationale: string;
    params: AssistantParamsInput;
    needs_manual_review: boolean;
};

export type AssistantRejection = {
    kind: string;
    rule: string;
    reason: string;
    summary: string;
    range: TimeRange | null;
};

export type AssistantRunResult = {
    mode: AssistantMode;
    model: string | null;
    edl_id: string;
    edl_revision: number;
    proposals: AssistantProposal[];
    rejected: AssistantRejection[];
    notes: string[];
};

export type Audience = "GENERAL_PUBLIC" | "PATIENTS" | "RESIDENTS" | "SPECIALISTS" | "RESEARCHERS" | "PRESS" | "CONGRESS";

export type AudienceProfile = {
    audience: Audience;
    label: string;
    description: string;
    target_readability_min: number;
    target_readability_max: number;
    max_sentence_words: number;
    max_term_density: number;
    guidance: string[];
};

export type AudioProcessing = {
    normalize: boolean;
    target_lufs: number;
    limiter: boolean;
    limiter_ceiling_db: number;
    noise_reduction: number;
};

export type AuditEvent = {
    id: string;
    schema_version: number;
    kind: AuditKind;
    at: string;
    project_id: string | null;
    subject: string | null;
    detail: unknown;
};

export type AuditKind = "SOURCE_VALIDATED" | "CLAIM_REVIEWED" | "PRIVACY_BLOCKED" | "EXPORT_COMPLETED" | "EXPORT_BLOCKED" | "RECOVERY_SUCCESS" | "MODEL_CHANGED" | "USER_APPROVED" | "CONSENT_GRANTED" | "CONSENT_REVOKED" | "EGRESS_BLOCKED" | "ORIGINAL_DELETED" | "PROJECT_DELETED" | "RECORDING_STARTED" | "RECORDING_FINALIZED" | "BACKUP_CREATED" | "BACKUP_RESTORED";

export type AuditListArgs = {
    kind?: AuditKind | null;
    limit?: number | null;
};

export type Author = {
    family: string;
    given: string | null;
    orcid: string | null;
};

export type AuthorInput = {
    family: string;
    given?: string | null;
    orcid?: string | null;
};

export type AuthorName = {
    family: string;
};

export type AuthorizeArgs = {
    token: string;
    scope: ConsentScope;
};

export type Availability = "AVAILABLE" | "DEGRADED" | "UNTESTED" | "MISSING_REQUIREMENT" | "UNSUPPORTED" | "EXPERIMENTAL";

export type BackupCreateArgs = {
    dest_dir?: string | null;
    include_media?: boolean;
};

export type BackupDirArg = {
    dir: string;
};

export type BackupRestoreArgs = {
    dir: string;
    restore_media?: boolean;
    confirm: string;
};

export type BackupRestoreResult = {
    safety_backup_dir: string;
    tables_restored: number;
    rows_restored: number;
    media_files_copied: number;
    media_conflicts: string[];
    broken: BrokenReference[];
    to_sign_again: number | null;
    other_settings: string[];
};

export type BackupSummary = {
    dir: string;
    created_at: string;
    include_media: boolean;
    files: number;
    total_bytes: number;
    projects: number;
    missing: MissingMedia[];
};

export type BackupVerifyResult = {
    dir: string;
    passed: boolean;
    files_checked: number;
    missing: string[];
    mismatched: string[];
    schema_compatible: boolean;
    note: string;
    copy: BackupSummary;
};

export type BarColor = "PRIMARY" | "ACCENT" | "DARK";

export type BatchAction = "ARCHIVE" | "RESTORE" | "ADD_TAG" | "REMOVE_TAG" | "SET_STATUS";

export type BatchArgs = {
    entity: string;
    ids: string[];
    action: BatchAction;
    tag?: string | null;
    status?: WorkflowStatus | null;
};

export type BatchItem = {
    edl_id: string;
    aspects: AspectPreset[];
};

export type BatchRejection = {
    edl_id: string;
    title: string;
    reason: string;
    remedy?: Remedy | null;
};

export type BatchRequest = {
    name: string;
    items: BatchItem[];
    final_export: boolean;
    options: ExportSettings;
};

export type BatchResult = {
    changed: number;
    skipped: BatchSkip[];
};

export type BatchSkip = {
    id: string;
    reason: string;
};

export type BibliographyElement = {
    title: string;
    source_ids: string[];
    style: TextStyle;
};

export type BibliographyElementInput = {
    title: string;
    source_ids: string[];
    style: TextStyleInput;
};

export type BlockChange = "UNCHANGED" | "CHANGED" | "ADDED" | "REMOVED";

export type BlockDiff = {
    block_id: string;
    is_title: boolean;
    kind: ScriptBlockKind;
    change: BlockChange;
    segments: DiffSegment[];
    sources_added: string[];
    sources_removed: string[];
};

export type Bootstrap = {
    schema_version: number;
    platform: PlatformReport;
    identity: Identity;
    default_project: Project;
    local_base_url: string | null;
    local_token: string;
    data_dir: string;
    offline_mode: boolean;
    interrupted_jobs: number;
};

export type BrandExport = {
    id: string;
    batch_id: string;
    kit_revision: number;
    kind: BrandExportKind;
    file_name: string;
    path: string;
    size_bytes: number;
    sha256: string;
    created_at: string;
    present: boolean;
};

export type BrandExportKind = "PDF" | "SVG" | "PNG" | "TOKENS" | "MANIFEST";

export type BrandKit = {
    schema_version: number;
    public_name: string;
    tagline: string;
    palette: Palette;
    seed_color?: string | null;
    typography: Typography;
    logo: LogoChoice;
    subtitles: SubtitleOptions;
    lower_third: LowerThirdOptions;
    safe_margin_pct: number;
    slide: SlideOptions;
};

export type BrandProfile = {
    identity_id: string;
    full_name: string;
    professional_title: string;
    specialty: string;
    bio: string;
    affiliations: Affiliation[];
    voice: BrandVoice;
    visual: VisualIdentity;
    name_image_consent: boolean;
    name_image_consent_at: string | null;
    occupation: string;
    focus_areas: FocusArea[];
    onboarding_completed_at: string | null;
    updated_at: string;
};

export type BrandProfileInput = {
    identity_id: string;
    full_name: string;
    professional_title: string;
    specialty: string;
    bio: string;
    affiliations: AffiliationInput[];
    voice: BrandVoice;
    visual: VisualIdentityInput;
    name_image_consent: boolean;
    name_image_consent_at?: string | null;
    occupation?: string;
    focus_areas?: FocusAreaInput[];
    onboarding_completed_at?: string | null;
    updated_at: string;
};

export type BrandState = {
    kit: BrandKit;
    saved: boolean;
    revision: number;
    updated_at: string | null;
    profile_differs: boolean;
    name_consent: boolean;
    can_undo: boolean;
    fonts: ImportedFont[];
    logos: LogoAsset[];
    pairs: FontPairing[];
    exact_frame_available: boolean;
    registry_notice: string;
    max_chunk_bytes: number;
    missing_fonts: string[];
};

export type BrandVoice = {
    formality: number;
    technical_level: number;
    pace_wpm: number;
    own_expressions: string[];
    forbidden_expressions: string[];
    allowed_hooks: string[];
    default_cta: string;
    grammatical_person: GrammaticalPerson;
    approved_examples: string[];
    preferred_length_words: number;
};

export type BrokenReference = {
    kind: string;
    entity_id: string;
    title: string;
    path: string;
};

export type BuiltinFont = {
    family: FontFamily;
};

export type BulletsElement = {
    items: string[];
    ordered: boolean;
    style: TextStyle;
};

export type BulletsElementInput = {
    items: string[];
    ordered: boolean;
    style: TextStyleInput;
};

export type BurnedText = {
    range: TimeRange;
    text: string;
};

export type CacheClearResult = {
    freed_bytes: number;
    files_removed: number;
    kept: string[];
};

export type CalendarArgs = {
    from: string;
    to: string;
};

export type CalendarEntry = {
    date: string;
    entry_type: string;
    id: string;
    title: string;
    status: WorkflowStatus | null;
    review_status: ReviewStatus | null;
    kind: PieceKind | null;
    project_id: string | null;
    source_url: string | null;
};

export type CalloutElement = {
    label: string;
    text: string;
    tone: CalloutTone;
    style: TextStyle;
};

export type CalloutElementInput = {
    label: string;
    text: string;
    tone: CalloutTone;
    style: TextStyleInput;
};

export type CalloutTone = "ACCENT" | "NEUTRAL";

export type CandidateAddArgs = {
    session_id: string;
    range: TimeRange;
    title?: string | null;
};

export type CandidateStatus = "PROPOSED" | "ACCEPTED" | "REJECTED" | "EDITED" | "MERGED";

export type CandidateUpdateArgs = {
    id: string;
    status?: CandidateStatus | null;
    range?: TimeRange | null;
    title?: string | null;
    handle_before_ns?: number | null;
    handle_after_ns?: number | null;
};

export type CandidatesMergeArgs = {
    ids: string[];
};

export type Capability = {
    id: string;
    label: string;
    availability: Availability;
    note: string;
    implementation: string | null;
};

export type CaptureBackend = "LINUX_V4L2" | "LINUX_ALSA" | "LINUX_PULSE" | "LINUX_X11" | "LINUX_PORTAL" | "MACOS_AVFOUNDATION" | "MACOS_SCREEN_CAPTURE_KIT" | "WINDOWS_DSHOW" | "WINDOWS_WASAPI" | "WINDOWS_GRAPHICS_CAPTURE" | "BROWSER" | "SYNTHETIC" | "IMPORTED";

export type CaptureDevice = {
    id: string;
    kind: DeviceKind;
    backend: CaptureBackend;
    label: string;
    is_default: boolean;
    video_modes: VideoMode[];
    latency_uncalibrated: boolean;
    synthetic: boolean;
};

export type CaptureIncident = {
    at_ns: number;
    wallclock: string;
    kind: IncidentKind;
    track_id: string | null;
    message: string;
    outcome: string;
};

export type CaptureMeters = {
    session_id: string;
    starting: boolean;
    elapsed_ns: number;
    audio_peak_db: number | null;
    audio_rms_db: number | null;
    audio_clipping: boolean;
    video_fps: number | null;
    frames_dropped: number;
    disk_free_bytes: number;
    disk_seconds_left: number | null;
    bytes_written: number;
    track_health: TrackStatus[];
};

export type CaptureStatus = {
    session: RecordingSession | null;
    active: boolean;
    meters: CaptureMeters | null;
    preview_streams: PreviewStream[];
};

export type CatchUpArgs = {
    edl_id: string;
    changes: TextChanges;
};

export type ChangedSentence = {
    here: string;
    there: string;
};

export type ChangedWords = {
    before: string;
    now: string;
};

export type ChapterParams = {
    title: string;
    show_label: boolean;
};

export type ChartElement = {
    chart: ChartKind;
    title: string;
    categories: string[];
    series: ChartSeries[];
    unit: string;
    data_source_note: string;
    source_id: string | null;
    style: TextStyle;
};

export type ChartElementInput = {
    chart: ChartKind;
    title: string;
    categories: string[];
    series: ChartSeries[];
    unit: string;
    data_source_note: string;
    source_id?: string | null;
    style: TextStyleInput;
};

export type ChartKind = "BAR" | "HORIZONTAL_BAR" | "LINE";

export type ChartSeries = {
    name: string;
    values: (number | null)[];
};

export type CheckOutcome = "OK" | "WARNING" | "ERROR" | "NOT_APPLICABLE";

export type CitationArgs = {
    edl_id: string;
    source_id: string;
    claim_id?: string | null;
    timeline: TimeRange;
};

export type CitationItem = {
    source_id: string;
    claim_id: string | null;
    label: string;
};

export type CitationItemInput = {
    source_id: string;
    claim_id?: string | null;
    label: string;
};

export type CitationLabelParams = {
    source_id: string;
    claim_id: string | null;
    label: string;
};

export type CitationLabelParamsInput = {
    source_id: string;
    claim_id?: string | null;
    label: string;
};

export type Claim = {
    id: string;
    piece_id: string | null;
    script_id: string | null;
    script_block_id: string | null;
    media_time_range: TimeRange | null;
    session_id: string | null;
    text: string;
    kind: ClaimKind;
    structure: ClaimStructure;
    evidence_type: EvidenceType;
    links: ClaimLink[];
    status: ReviewStatus;
    validation_level: ValidationLevel;
    findings: ReviewFinding[];
    needs_rereview: boolean;
    reviewed_fingerprint: string | null;
    created_at: string;
    updated_at: string;
};

export type ClaimConfirmArgs = {
    claim_id: string;
    confirmed: boolean;
    reviewer_name?: string;
    note?: string;
    seen_at?: string | null;
};

export type ClaimCreateArgs = {
    text: string;
    kind?: ClaimKind | null;
    piece_id?: string | null;
    script_id?: string | null;
    script_block_id?: string | null;
};

export type ClaimFindingResolveArgs = {
    claim_id: string;
    finding_id: string;
    resolved: boolean;
    note?: string;
};

export type ClaimKind = "FACTUAL" | "INTERPRETATION" | "OPINION" | "RECOMMENDATION";

export type ClaimLink = {
    source_id: string;
    evidence_span_id: string | null;
    relation: EvidenceRelation;
    source_version: number;
};

export type ClaimLinkArgs = {
    claim_id: string;
    source_id: string;
    relation: EvidenceRelation;
    quote?: string | null;
};

export type ClaimPatch = {
    text?: string | null;
    kind?: ClaimKind | null;
    structure?: ClaimStructureInput | null;
};

export type ClaimPlace = {
    piece: PieceName;
    is_approved: boolean;
};

export type ClaimScopeArgs = {
    script_id?: string | null;
    piece_id?: string | null;
};

export type ClaimStructure = {
    population: string | null;
    intervention: string | null;
    comparator: string | null;
    outcome: string | null;
    absolute_effect: string | null;
    relative_effect: string | null;
    timeframe: string | null;
    uncertainty: string | null;
};

export type ClaimStructureInput = {
    population?: string | null;
    intervention?: string | null;
    comparator?: string | null;
    outcome?: string | null;
    absolute_effect?: string | null;
    relative_effect?: string | null;
    timeframe?: string | null;
    uncertainty?: string | null;
};

export type ClaimUnlinkArgs = {
    claim_id: string;
    source_id: string;
};

export type ClaimUpdateArgs = {
    id: string;
    patch: ClaimPatch;
};

export type ClaimsDeleteArgs = {
    ids: string[];
};

export type ClaimsToFind = {
    count: number;
    approved: PieceName[];
};

export type CleanupArgs = {
    project_id?: string | null;
    include_cache?: boolean;
};

export type CleanupPreview = {
    items: CleanupPreviewItem[];
    cache_files: number;
    cache_bytes: number;
    kept: string[];
    away: string[];
    note: string;
};

export type CleanupPreviewItem = {
    project_id: string;
    project_name: string;
    files: number;
    bytes: number;
};

export type CleanupResult = {
    files_removed: number;
    bytes_freed: number;
    originals_touched: number;
};

export type ClickEvent = {
    schema_version: number;
    session_id: string;
    track_id: string;
    at_ns: number;
    wallclock: string;
    button: number;
    x_physical: number;
    y_physical: number;
    x_logical: number;
    y_logical: number;
    scale_factor: number;
    monitor: number;
    source: string;
};

export type ClipCandidate = {
    id: string;
    session_id: string;
    title: string;
    range: TimeRange;
    handle_before_ns: number;
    handle_after_ns: number;
    transcript_segment_ids: string[];
    source_text: string;
    topic: string;
    scores: ClipScores;
    editorial_safety: EditorialSafety;
    rationale: string;
    confidence: number;
    proposed_by: string;
    status: CandidateStatus;
    claim_ids: string[];
    created_at: string;
    given_titles?: string[] | null;
};

export type ClipEvaluation = {
    editorial_safety: EditorialSafety;
    scores: ClipScores;
    reasons: string[];
    source_text: string;
    transcript_segment_ids: string[];
    has_transcript: boolean;
};

export type ClipReport = {
    count: number;
    blocked: number;
};

export type ClipScores = {
    hook: number;
    educational_value: number;
    rigor: number;
    narrative_autonomy: number;
};

export type ClipsAiPrepareResult = {
    available: boolean;
    reason: string | null;
    pending: PendingAiRequest | null;
};

export type CloudRunStats = {
    total_ms: number;
    speech_ms: number;
    planned_ms: number;
    sent_ms: number;
    chunks: number;
    requests: number;
    uploaded_seconds: number;
    cache_hits: number;
    cached_seconds: number;
    good_takes_only: boolean;
    good_takes: number;
    skipped_takes_ms: number;
};

export type CommentKind = "PERSONAL_MEDICAL_QUESTION" | "GENERAL_QUESTION" | "DISAGREEMENT" | "MISINFORMATION" | "THANKS" | "HOSTILE" | "OTHER";

export type CommentReply = {
    kind: CommentKind;
    reply: string;
    moderation: string;
    references: string[];
    warnings: string[];
    origin: string;
};

export type CompanionReferences = {
    references: string[];
    coi_statements: string[];
    limitations: string[];
};

export type ComparedSentences = {
    original: string;
    variant: string;
};

export type ConflictDisclosure = {
    id: string;
    identity_id: string;
    entity: string;
    relationship: string;
    products: string[];
    topics: string[];
    period_start: string | null;
    period_end: string | null;
    statement: string;
    sponsored_content: boolean;
    created_at: string;
    updated_at: string;
};

export type ConflictDisclosureInput = {
    id?: string | null;
    entity: string;
    relationship: string;
    products?: string[];
    topics?: string[];
    period_start?: string | null;
    period_end?: string | null;
    statement?: string;
    sponsored_content?: boolean;
};

export type ConflictMatch = {
    conflict: ConflictDisclosure;
    matched_terms: string[];
    in_period: boolean;
};

export type ConflictsElement = {
    title: string;
    include_all: boolean;
    conflict_ids: string[];
    style: TextStyle;
};

export type ConflictsElementInput = {
    title: string;
    include_all: boolean;
    conflict_ids: string[];
    style: TextStyleInput;
};

export type ConflictsMatchArgs = {
    text?: string | null;
    script_id?: string | null;
    date?: string | null;
};

export type ConflictsMatchResult = {
    matches: ConflictMatch[];
    statements: string[];
    sponsored: boolean;
    sponsorship_notice: string | null;
};

export type ConnectivityChanged = {
    online: boolean;
};

export type ConsentDecision = {
    id: string;
    scope: ConsentScope;
    project_id: string | null;
    task: string;
    provider: string;
    destination_host: string;
    granted: boolean;
    payload_sha256: string | null;
    payload_chars: number;
    decided_at: string;
    revoked_at: string | null;
};

export type ConsentIdArg = {
    id: string;
};

export type ConsentScope = "OPERATION" | "PROJECT";

export type ConsentsArgs = {
    project_id?: string | null;
};

export type ContentPiece = {
    id: string;
    project_id: string;
    kind: PieceKind;
    title: string;
    status: WorkflowStatus;
    review_status: ReviewStatus;
    script_id: string | null;
    session_id: string | null;
    edl_id: string | null;
    audience: Audience | null;
    scheduled_for: string | null;
    derived_from_piece_id: string | null;
    tags: string[];
    created_at: string;
    updated_at: string;
};

export type ContextCardParams = {
    title: string;
    body: string;
    variant: ContextCardVariant;
    duration_ns: number;
    grounded_in: string;
    origin: string;
};

export type ContextCardVariant = "FULL" | "SIDE";

export type ContrastCheck = {
    id: string;
    label: string;
    usage: string;
    foreground: string;
    background: string;
    ratio: number;
    required: number;
    kind: ContrastKind;
    passes: boolean;
    fix: ContrastFix | null;
};

export type ContrastFix = {
    token: PaletteToken;
    color: string;
    ratio: number;
};

export type ContrastKind = "TEXT" | "GRAPHIC";

export type CopyTextArgs = {
    text: string;
};

export type CorrectionsSeenArgs = {
    session_id: string;
    ids: string[];
};

export type CursorHighlightItem = {
    radius_rel: number;
    color: string;
};

export type CutAddArgs = {
    session_id: string;
    range: TimeRange;
    text?: string | null;
};

export type CutParams = {
    text: string;
};

export type CutReason = "SILENCE" | "FILLER" | "REPETITION" | "BAD_TAKE" | "MANUAL" | "OFF_TOPIC";

export type CutReport = {
    count: number;
};

export type CutSuggestion = {
    id: string;
    range: TimeRange;
    reason: CutReason;
    text: string | null;
    detector: string;
    confidence: number;
    accepted: boolean;
};

export type CutUpdateArgs = {
    id: string;
    accepted?: boolean | null;
    range?: TimeRange | null;
};

export type CutsAcceptArgs = {
    session_id: string;
    ids: string[];
    accepted: boolean;
};

export type DataOrigin = "MANUAL" | "ORCID" | "PUBMED" | "CROSSREF" | "OPENALEX" | "IMPORTED" | "DERIVED";

export type DatumInFilm = {
    fingerprint: string;
    category: PrivacyCategory;
    severity: PrivacySeverity;
    range: TimeRange;
};

export type Deck = {
    schema_version: number;
    id: string;
    project_id: string;
    title: string;
    kind: DeckKind;
    format: SlideFormat;
    theme: DeckTheme;
    slides: Slide[];
    revision: number;
    piece_id?: string | null;
    created_at: string;
    updated_at: string;
};

export type DeckArchiveArgs = {
    id: string;
    archived: boolean;
};

export type DeckClearance = {
    deck_id: string;
    linked: boolean;
    piece_id: string | null;
    piece_title: string | null;
    review_status: ReviewStatus | null;
    human_approved: boolean;
    blocking: string[];
    draft_only_reasons: string[];
    can_export_final: boolean;
    can_export_draft: boolean;
};

export type DeckCreateArgs = {
    project_id?: string | null;
    title: string;
    format_id: string;
    theme_id?: string | null;
    template_id?: string | null;
    custom_format?: SlideFormat | null;
    piece_id?: string | null;
};

export type DeckExportFile = {
    id: string;
    deck_id: string;
    batch_id: string;
    deck_revision: number;
    format: ExportFormat;
    file_name: string;
    path: string;
    size_bytes: number;
    sha256: string;
    created_at: string;
    present: boolean;
};

export type DeckImage = {
    id: string;
    project_id: string;
    path: string;
    sha256: string;
    mime: string;
    size_bytes: number;
    width: number;
    height: number;
    original_name: string;
    license: string;
    source_url: string | null;
    created_at: string;
    present: boolean;
};

export type DeckInput = {
    schema_version: number;
    id: string;
    project_id: string;
    title: string;
    kind: DeckKind;
    format: SlideFormat;
    theme: DeckThemeInput;
    slides: SlideInput[];
    revision: number;
    piece_id?: string | null;
    created_at: string;
    updated_at: string;
};

export type DeckKind = "CAROUSEL" | "SLIDES";

export type DeckLinkArgs = {
    id: string;
    piece_id?: string | null;
};

export type DeckListArgs = {
    project_id?: string | null;
    include_archived?: boolean;
};

export type DeckRestoreArgs = {
    id: string;
    version: number;
};

export type DeckSaveArgs = {
    deck: DeckInput;
    snapshot?: boolean;
    summary?: string | null;
};

export type DeckSearch = {
    is_missing: boolean;
    critical_pending: number;
    unsearched: UnsearchedPicture[];
};

export type DeckSummary = {
    id: string;
    project_id: string;
    title: string;
    kind: DeckKind;
    format_label: string;
    width: number;
    height: number;
    slide_count: number;
    revision: number;
    archived: boolean;
    created_at: string;
    updated_at: string;
    damaged: boolean;
};

export type DeckTemplateSummary = {
    id: string;
    name: string;
    description: string;
    kind: DeckKind;
    format_id: string;
    slide_count: number;
    created_at: string;
};

export type DeckTheme = {
    id: string;
    name: string;
    background: string;
    surface: string;
    text: string;
    muted: string;
    accent: string;
    accent_text: string;
    heading_font: FontFamily;
    body_font: FontFamily;
    logo_path: string | null;
    show_logo: boolean;
    show_page_number: boolean;
    footer_text: string;
};

export type DeckThemeInput = {
    id: string;
    name: string;
    background: string;
    surface: string;
    text: string;
    muted: string;
    accent: string;
    accent_text: string;
    heading_font: FontFamily;
    body_font: FontFamily;
    logo_path?: string | null;
    show_logo: boolean;
    show_page_number: boolean;
    footer_text: string;
};

export type DeclaredSourceOutcome = {
    source: SourceRecord;
    outcome: SourceValidationStatus;
    message: string;
};

export type DemoSeed = {
    script_id: string;
    piece_id: string;
};

export type DependencyNode = {
    entity_type: string;
    id: string;
    title: string;
    relation: string;
    status: string | null;
};

export type DependencyReport = {
    root: DependencyNode;
    uses: DependencyNode[];
    used_by: DependencyNode[];
    broken: string[];
};

export type Derivatives = {
    session_id: string;
    built_at: string;
    duration_ns: number;
    preview: string | null;
    preview_has_video: boolean;
    preview_track_id: string | null;
    tracks: TrackProxy[];
    waveforms: WaveformRef[];
    thumbs: ThumbsRef[];
    fingerprint: string;
};

export type DerivedColors = {
    on_primary: string;
    on_accent: string;
    muted: string;
    darkest: string;
    lightest: string;
};

export type DerivedPlan = {
    session_id: string;
    session_title: string;
    has_transcript: boolean;
    clip_candidates_used: number;
    proposals: DerivedProposal[];
    notes: string[];
};

export type DerivedProposal = {
    id: string;
    session_id: string;
    kind: PieceKind;
    title: string;
    body: string[];
    provenance: ProvenanceSpan[];
    source_ids: string[];
    claim_ids: string[];
    coi_statements: string[];
    uncertainty_statements: string[];
    warnings: string[];
    rationale: string;
    status: string;
    piece_id: string | null;
    char_limit: number | null;
};

export type DevEndpointsArgs = {
    pubmed?: string | null;
    crossref?: string | null;
    openalex?: string | null;
    orcid?: string | null;
};

export type DevFixtureArgs = {
    seconds?: number | null;
    with_screen?: boolean;
    tutorial?: boolean;
};

export type DeviceArg = {
    device_id: string;
};

export type DeviceKind = "CAMERA" | "MICROPHONE" | "AUDIO_OUTPUT" | "SCREEN" | "WINDOW";

export type DevicesArgs = {
    kind?: DeviceKind | null;
};

export type DiagnosticsReport = {
    text: string;
    redactions: number;
    generated_at: string;
};

export type DiffSegment = {
    op: SegmentOp;
    text: string;
};

export type DirArg = {
    dir: string;
};

export type DocumentImportFormat = "TEXT" | "MARKDOWN" | "DOCX" | "PDF";

export type DossierExportArgs = {
    piece_id: string;
    formats: DossierFormat[];
};

export type DossierExportResult = {
    dir: string;
    files: DossierFile[];
    references: number;
    claims: number;
};

export type DossierFile = {
    format: DossierFormat;
    path: string;
    size_bytes: number;
    sha256: string;
};

export type DossierFormat = "PDF" | "DOCX" | "RIS" | "BIBTEX";

export type DownloadedModel = {
    id: string;
    sha256: string;
};

export type DraftBlock = {
    kind: ScriptBlockKind;
    text: string;
    source_ids: string[];
};

export type DraftProposal = {
    units: PublicationUnit[];
    unsupported_numbers: string[];
    model: string;
};

export type Easing = "LINEAR" | "EASE_IN_OUT" | "HOLD";

export type EditDecisionList = {
    schema_version: number;
    id: string;
    piece_id: string;
    session_id: string;
    title: string;
    aspect: AspectPreset;
    width: number;
    height: number;
    fps: number;
    duration_ns: number;
    tracks: EdlTrack[];
    audio: AudioProcessing;
    burn_subtitles: boolean;
    revision: number;
    clip_candidate_id: string | null;
    created_at: string;
    updated_at: string;
};

export type EditDecisionListInput = {
    schema_version: number;
    id: string;
    piece_id: string;
    session_id: string;
    title: string;
    aspect: AspectPreset;
    width: number;
    height: number;
    fps: number;
    duration_ns: number;
    tracks: EdlTrackInput[];
    audio: AudioProcessing;
    burn_subtitles: boolean;
    revision: number;
    clip_candidate_id?: string | null;
    created_at: string;
    updated_at: string;
};

export type EditorialAiAvailability = {
    available: boolean;
    tasks: EditorialAiKindAvailability[];
    note: string;
};

export type EditorialAiKind = "HOOKS" | "REWRITE" | "DRAFT" | "HARD_QUESTIONS" | "COMMENT_REPLY" | "ADAPTATION";

export type EditorialAiKindAvailability = {
    kind: EditorialAiKind;
    available: boolean;
    provider_label: string | null;
    model: string | null;
    note: string | null;
};

export type EditorialAiPrepareArgs = {
    kind: EditorialAiKind;
    script_id?: string | null;
    block_id?: string | null;
    text?: string | null;
    topic?: string | null;
    audience?: Audience | null;
    platform?: string | null;
    source_ids?: string[];
};

export type EditorialAiResult = 
    | { type: "HOOKS" } & ScriptHooks
    | { type: "REWRITE" } & ScriptRewrite
    | { type: "DRAFT" } & ScriptDraft
    | { type: "HARD_QUESTIONS" } & ScriptQuestions
    | { type: "COMMENT_REPLY" } & ScriptReply
    | { type: "ADAPTATION" } & ScriptAdaptation;

export type EditorialAnalyzeArgs = {
    text: string;
    audience?: Audience | null;
    line_id?: string | null;
    pauses_ms?: number;
    topic?: string;
};

export type EditorialCommentReplyArgs = {
    comment: string;
    script_id?: string | null;
};

export type EditorialHookScoreArgs = {
    text: string;
};

export type EditorialHooksArgs = {
    topic: string;
    thesis?: string | null;
    opening?: string | null;
    audience?: Audience | null;
};

export type EditorialLine = {
    id: string;
    identity_id: string;
    name: string;
    audience: Audience;
    keywords: string[];
    pubmed_queries: string[];
    cadence_days: number;
    exclusions: string[];
    evidence_types: EvidenceType[];
    language_notes: string;
    archived: boolean;
    created_at: string;
    updated_at: string;
};

export type EditorialLineInput = {
    id?: string | null;
    name: string;
    audience: Audience;
    keywords?: string[];
    pubmed_queries?: string[];
    cadence_days?: number;
    exclusions?: string[];
    evidence_types?: EvidenceType[];
    language_notes?: string;
    archived?: boolean;
    updated_at?: string | null;
};

export type EditorialMemoryFeedbackArgs = {
    accepted: boolean;
    subject_type: string;
    subject_id?: string | null;
    before: string;
    after?: string;
    line_id?: string | null;
    reason?: string | null;
};

export type EditorialMemoryInput = {
    id?: string | null;
    kind: EditorialMemoryKind;
    line_id?: string | null;
    key: string;
    value?: string;
    note?: string;
    expires_in_days?: number | null;
};

export type EditorialMemoryItem = {
    id: string;
    kind: EditorialMemoryKind;
    line_id: string | null;
    key: string;
    value: string;
    note: string;
    origin: EditorialMemoryOrigin;
    hits: number;
    expires_at: string | null;
    created_at: string;
    updated_at: string;
};

export type EditorialMemoryKind = "PREFERRED_PHRASE" | "FORBIDDEN_PHRASE" | "TERM" | "ACCEPTED_CHANGE" | "REJECTED_CHANGE" | "LENGTH" | "AUDIENCE" | "MONTAGE" | "TOPIC";

export type EditorialMemoryOrigin = "MANUAL" | "LEARNED";

export type EditorialMemoryResetArgs = {
    only_learned?: boolean;
};

export type EditorialMemoryState = {
    enabled: boolean;
    items: EditorialMemoryItem[];
    expired: number;
    explanation: string;
};

export type EditorialSafety = {
    passed: boolean;
    issues: SafetyIssue[];
};

export type EdlCreateArgs = {
    session_id: string;
    range: TimeRange;
    cuts?: TimeRange[];
    aspect: AspectPreset;
    title: string;
    candidate_id?: string | null;
    piece_id?: string | null;
};

export type EdlCreated = {
    piece: ContentPiece;
    edl: EditDecisionList;
};

export type EdlIdArg = {
    edl_id: string;
};

export type EdlItem = {
    id: string;
    timeline: TimeRange;
    kind: EdlItemKind;
    enabled: boolean;
};

export type EdlItemInput = {
    id: string;
    timeline: TimeRange;
    kind: EdlItemKindInput;
    enabled: boolean;
};

export type EdlItemKind = 
    | { type: "MEDIA" } & MediaItem
    | { type: "SUBTITLE" } & SubtitleItem
    | { type: "TITLE" } & TitleItem
    | { type: "CITATION" } & CitationItem
    | { type: "MASK" } & MaskItem
    | { type: "ZOOM" } & ZoomItem
    | { type: "TRANSITION" } & TransitionItem
    | { type: "SUBTITLE_EMPHASIS" } & SubtitleEmphasisItem
    | { type: "REGION_HIGHLIGHT" } & RegionHighlightItem
    | { type: "CURSOR_HIGHLIGHT" } & CursorHighlightItem
    | { type: "IMAGE" } & ImageItem
    | { type: "MARKER" } & MarkerItem;

export type EdlItemKindInput = 
    | { type: "MEDIA" } & MediaItemInput
    | { type: "SUBTITLE" } & SubtitleItemInput
    | { type: "TITLE" } & TitleItemInput
    | { type: "CITATION" } & CitationItemInput
    | { type: "MASK" } & MaskItemInput
    | { type: "ZOOM" } & ZoomItemInput
    | { type: "TRANSITION" } & TransitionItem
    | { type: "SUBTITLE_EMPHASIS" } & SubtitleEmphasisItem
    | { type: "REGION_HIGHLIGHT" } & RegionHighlightItemInput
    | { type: "CURSOR_HIGHLIGHT" } & CursorHighlightItem
    | { type: "IMAGE" } & ImageItem
    | { type: "MARKER" } & MarkerItem;

export type EdlKeepArgs = {
    edl_id: string;
    summary: string;
};

export type EdlRestoreArgs = {
    edl_id: string;
    version: number;
};

export type EdlSaveArgs = {
    edl: EditDecisionListInput;
    summary?: string | null;
};

export type EdlTrack = {
    id: string;
    kind: EdlTrackKind;
    name: string;
    items: EdlItem[];
    muted: boolean;
    locked: boolean;
    hidden: boolean;
};

export type EdlTrackInput = {
    id: string;
    kind: EdlTrackKind;
    name: string;
    items: EdlItemInput[];
    muted: boolean;
    locked: boolean;
    hidden: boolean;
};

export type EdlTrackKind = "VIDEO" | "SCREEN" | "WEBCAM" | "AUDIO" | "SUBTITLES" | "TITLES" | "CITATIONS" | "OVERLAYS" | "MASKS" | "MARKERS" | "TRANSITIONS";

export type EgressCategory = "BIBLIOGRAPHY" | "AI_TEXT" | "MODEL_DOWNLOAD" | "AUDIO_TRANSCRIPTION";

export type EgressLogEntry = {
    id: string;
    at: string;
    category: EgressCategory;
    host: string;
    method: string;
    path: string;
    verdict: EgressVerdict;
    request_bytes: number;
    content_type: string | null;
    status: number | null;
    consent_id: string | null;
    origin: string;
};

export type EgressStatus = {
    offline_mode: boolean;
    allowed_hosts: AllowedHost[];
    recent: EgressLogEntry[];
};

export type EgressVerdict = "ALLOWED" | "BLOCKED_HOST" | "BLOCKED_CONTENT_TYPE" | "BLOCKED_PRIVACY" | "BLOCKED_NO_CONSENT" | "BLOCKED_OFFLINE_MODE" | "BLOCKED_SCHEME";

export type ElementContent = 
    | { type: "TITLE" } & TitleElement
    | { type: "TEXT" } & TextElement
    | { type: "BULLETS" } & BulletsElement
    | { type: "FIGURE" } & FigureElement
    | { type: "TABLE" } & TableElement
    | { type: "QUOTE" } & QuoteElement
    | { type: "CHART" } & ChartElement
    | { type: "CALLOUT" } & CalloutElement
    | { type: "BIBLIOGRAPHY" } & BibliographyElement
    | { type: "COI" } & ConflictsElement
    | { type: "SHAPE" } & ShapeElement;

export type ElementContentInput = 
    | { type: "TITLE" } & TitleElementInput
    | { type: "TEXT" } & TextElementInput
    | { type: "BULLETS" } & BulletsElementInput
    | { type: "FIGURE" } & FigureElementInput
    | { type: "TABLE" } & TableElementInput
    | { type: "QUOTE" } & QuoteElementInput
    | { type: "CHART" } & ChartElementInput
    | { type: "CALLOUT" } & CalloutElementInput
    | { type: "BIBLIOGRAPHY" } & BibliographyElementInput
    | { type: "COI" } & ConflictsElementInput
    | { type: "SHAPE" } & ShapeElementInput;

export type EnabledArg = {
    enabled: boolean;
};

export type EntityChanged = {
    entity: EntityKind;
    id: string;
};

export type EntityKind = "ai_provider" | "asset" | "backup" | "brand_font" | "brand_kit" | "brand_logo" | "brand_profile" | "claim" | "clip_candidate" | "conflict" | "consent" | "cut" | "deck" | "deck_export" | "deck_link" | "deck_template" | "editorial_memory" | "edl" | "evidence_span" | "export" | "guardian_alert" | "guardian_watch" | "idea" | "identity" | "line" | "model" | "novelty" | "piece" | "pipeline" | "privacy_finding" | "project" | "review_event" | "script" | "script_comment" | "search_strategy" | "series" | "session" | "source" | "transcript" | "vocabulary";

export type EntityRef = {
    entity_type: string;
    id: string;
};

export type ErrorCode = "INVALID_INPUT" | "NOT_FOUND" | "CONFLICT" | "PERMISSION_DENIED" | "DEVICE_UNAVAILABLE" | "DEVICE_BUSY" | "DISK_FULL" | "IO" | "DATABASE" | "INTEGRITY" | "CANCELLED" | "TIMEOUT" | "NETWORK" | "OFFLINE" | "RATE_LIMITED" | "PROVIDER_ERROR" | "EGRESS_BLOCKED" | "PRIVACY_BLOCKED" | "CONSENT_REQUIRED" | "REVIEW_REQUIRED" | "MODEL_MISSING" | "UNSUPPORTED" | "EXTERNAL_TOOL" | "INTERNAL";

export type EvidenceAiStatus = {
    available: boolean;
    note: string;
};

export type EvidenceRelation = "SUPPORTS" | "PARTIALLY_SUPPORTS" | "CONTRADICTS" | "CONTEXT";

export type EvidenceSpan = {
    id: string;
    source_id: string;
    location: SpanLocation;
    quote: string;
    char_start: number | null;
    char_end: number | null;
    quote_verified: boolean;
    created_at: string;
};

export type EvidenceType = "GUIDELINE" | "SYSTEMATIC_REVIEW" | "META_ANALYSIS" | "RANDOMIZED_TRIAL" | "OBSERVATIONAL" | "CASE_REPORT" | "NARRATIVE_REVIEW" | "PREPRINT" | "EDITORIAL" | "OTHER" | "UNKNOWN";

export type ExportBatch = {
    batch_id: string;
    deck_id: string;
    deck_revision: number;
    dir: string;
    privacy_checked: boolean;
    privacy_note: string;
    draft: boolean;
};

export type ExportBatchResult = {
    batch_id: string;
    output_dir: string;
    jobs: Job[];
    rejected: BatchRejection[];
    folders: string[];
};

export type ExportBeginArgs = {
    deck_id: string;
    revision: number;
    final_export?: boolean;
};

export type ExportClearance = {
    piece_id: string;
    review_status: ReviewStatus;
    human_approved: boolean;
    blocking: string[];
    draft_only_reasons: string[];
};

export type ExportFileBeginArgs = {
    batch_id: string;
    format: ExportFormat;
    file_name: string;
};

export type ExportFinishArgs = {
    batch_id: string;
    preflight: PreflightSummary;
};

export type ExportFinishResult = {
    manifest: ExportManifest;
    manifest_file: DeckExportFile;
};

export type ExportFormat = "PNG" | "PDF" | "PPTX" | "MANIFEST";

export type ExportJob = {
    id: string;
    job_id: string;
    piece_id: string;
    edl_id: string;
    edl_revision: number;
    batch_id: string | null;
    settings: ExportSettings;
    output_dir: string;
    output_file: string | null;
    review_status_at_export: ReviewStatus;
    validation: ExportValidation | null;
    completed: boolean;
    created_at: string;
    finished_at: string | null;
};

export type ExportManifest = {
    schema_version: number;
    app_version: string;
    deck_id: string;
    deck_title: string;
    deck_revision: number;
    project_id: string;
    batch_id: string;
    format: SlideFormat;
    slide_count: number;
    files: DeckExportFile[];
    sources: ManifestSource[];
    missing_source_ids: string[];
    preflight: PreflightSummary;
    privacy_checked: boolean;
    privacy_note: string;
    review_note: string;
    draft: boolean;
    review: PieceReviewInfo | null;
    generated_at: string;
};

export type ExportPrivacyReview = {
    piece_id: string;
    scanning: boolean;
    last_scan: ExportScanRow | null;
    last_scans: ExportScanRow[];
    findings: ExportReviewFinding[];
    pending: number;
    critical_pending: number;
    unread: UnreadExport[];
    films: ExportedFilm[];
};

export type ExportRequest = {
    edl_id: string;
    settings: ExportSettings;
    final_export: boolean;
    batch_id?: string | null;
    output_dir?: string | null;
    ordinal?: number | null;
    piece?: AskedPiece | null;
};

export type ExportResult = {
    export_id: string;
    file: string;
    sha256: string;
    draft: boolean;
};

export type ExportReviewFinding = {
    finding: PrivacyFinding;
    scan_id: string | null;
    edl_revision: number | null;
    file: string | null;
    draft: boolean;
    format: string | null;
    frame_width: number | null;
    frame_height: number | null;
};

export type ExportScanRow = {
    id: string;
    piece_id: string;
    export_id: string | null;
    edl_id: string | null;
    edl_revision: number | null;
    file: string;
    draft: boolean;
    state: ExportScanState;
    findings: number;
    critical: number;
    discounted_burned: number;
    frames: number;
    every_ms: number;
    started_at: string;
    finished_at: string | null;
    format: string | null;
    frame_width: number | null;
    frame_height: number | null;
    shown: DatumInFilm[] | null;
};

export type ExportScanState = "RUNNING" | "DONE" | "SUPERSEDED" | "FAILED";

export type ExportScanSummary = {
    findings: number;
    critical: number;
    frames_analyzed: number;
    every_ms: number;
    discounted_burned: number;
    superseded: boolean;
    note: string;
};

export type ExportSettings = {
    aspect: AspectPreset;
    width: number;
    height: number;
    fps: number;
    crf: number;
    audio_kbps: number;
    audio_sample_rate: number;
    burn_subtitles: boolean;
    write_srt: boolean;
    write_vtt: boolean;
    write_cover: boolean;
    write_companion_text: boolean;
};

export type ExportValidation = {
    passed: boolean;
    video_codec: string;
    pixel_format: string;
    audio_codec: string;
    audio_sample_rate: number;
    width: number;
    height: number;
    fps: number;
    duration_ms: number;
    expected_duration_ms: number;
    av_duration_delta_ms: number;
    faststart: boolean;
    black_frame_ranges: TimeRange[];
    max_true_peak_db: number | null;
    sha256: string;
    size_bytes: number;
    failures: string[];
    warnings: string[];
};

export type ExportedFilm = {
    export_id: string;
    file: string;
    privacy: FilmPrivacy;
    shown: DatumInFilm[];
};

export type FeedState = {
    key: string;
    line_id: string | null;
    kind: string;
    target: string;
    last_checked_at: string | null;
    last_success_at: string | null;
    failures: number;
    next_attempt_at: string | null;
    last_error: string | null;
    last_count: number;
};

export type FeedsStatus = {
    offline_mode: boolean;
    auto_refresh: boolean;
    last_refresh_at: string | null;
    providers: string[];
    feeds: FeedState[];
    note: string;
};

export type FigureElement = {
    image_id: string | null;
    image_path: string | null;
    alt: string;
    caption: string;
    fit: FigureFit;
};

export type FigureElementInput = {
    image_id?: string | null;
    image_path?: string | null;
    alt: string;
    caption: string;
    fit: FigureFit;
};

export type FigureFit = "CONTAIN" | "COVER";

export type FilmForm = {
    colors: string;
    sound: number;
};

export type FilmPrivacy = "GONE" | "UNREAD" | "SHOWS_DATA" | "CLEAN";

export type FindingLocation = 
    | { type: "TEXT" } & TextLocation
    | { type: "FRAME" } & FrameLocation
    | { type: "TRANSCRIPT" } & TranscriptLocation
    | { type: "PICTURE" } & PictureLocation;

export type FindingPlace = {
    finding_id: string;
    part: LeavingPart;
    name: string;
    id: string;
    slide_id: string | null;
    at_ns: number;
    is_picture: boolean;
};

export type FindingResolution = "PENDING" | "DISMISSED_FALSE_POSITIVE" | "REDACTED" | "ACCEPTED_RISK";

export type FindingResolveArgs = {
    id: string;
    resolution: FindingResolution;
    note?: string | null;
};

export type FindingsArgs = {
    subject_type?: string | null;
    subject_id?: string | null;
    only_pending?: boolean;
};

export type FindingsResolveArgs = {
    ids: string[];
    resolution: FindingResolution;
    note?: string | null;
};

export type FocusArea = {
    id: string;
    label: string;
    kind: FocusAreaKind;
    mesh_terms: MeshTerm[];
    keywords: string[];
    include_guidelines: boolean;
    audience: Audience | null;
    line_id: string | null;
    created_at: string;
    updated_at: string;
};

export type FocusAreaInput = {
    id: string;
    label: string;
    kind: FocusAreaKind;
    mesh_terms: MeshTerm[];
    keywords: string[];
    include_guidelines: boolean;
    audience?: Audience | null;
    line_id?: string | null;
    created_at: string;
    updated_at: string;
};

export type FocusAreaKind = "SPECIALTY" | "TOPIC";

export type FocusAreaSaveArgs = {
    id?: string | null;
    label: string;
    kind?: FocusAreaKind | null;
    mesh_uis?: string[];
    keywords?: string[];
    include_guidelines: boolean;
    audience?: Audience | null;
    mesh_reviewed?: boolean;
    search_term?: string | null;
};

export type FolderArg = {
    dir: string;
};

export type FontChoice = 
    | { source: "BUILTIN" } & BuiltinFont
    | { source: "IMPORTED" } & ImportedFontChoice;

export type FontEmbedding = "INSTALLABLE" | "EDITABLE" | "PREVIEW_AND_PRINT" | "RESTRICTED" | "UNKNOWN";

export type FontFamily = "PLEX_SANS" | "PLEX_SERIF" | "PLEX_MONO";

export type FontFormat = "TTF" | "OTF" | "WOFF2";

export type FontPairing = {
    id: string;
    label: string;
    description: string;
    heading: FontFamily;
    body: FontFamily;
};

export type FontRole = "HEADING" | "BODY";

export type FontUsage = {
    selectable: boolean;
    pdf: boolean;
    video: boolean;
    notes: string[];
};

export type FooterMode = "NONE" | "NAME" | "NAME_AND_TAGLINE";

export type FrameArgs = {
    kit: BrandKit;
    aspect: AspectPreset;
};

export type FrameLocation = {
    range: TimeRange;
    rect: NormRect;
    track_id: string;
};

export type FrameTrackPoint = {
    at_ns: number;
    rect: NormRect;
};

export type FreedSpace = {
    freed_bytes: number;
};

export type FulltextSetArgs = {
    source_id: string;
    text: string;
    origin: string;
    license?: string | null;
};

export type GeneratedLogo = {
    design: LogoDesign;
};

export type GrammaticalPerson = "FIRST" | "THIRD";

export type GuardianAlert = {
    id: string;
    watch_id: string;
    kind: AlertKind;
    title: string;
    explanation: string;
    source_id: string | null;
    new_source_id: string | null;
    affected_piece_ids: string[];
    affected_claim_ids: string[];
    acknowledged: boolean;
    human_note: string | null;
    detected_at: string;
};

export type GuardianAlertRaised = {
    alert_id: string;
};

export type GuardianCheckArgs = {
    watch_id?: string | null;
};

export type GuardianCheckSummary = {
    checked: number;
    offline: number;
    new_alerts: number;
    checked_at: string;
    partial: number;
    refused: number;
    not_found: number;
};

export type GuardianOverview = {
    settings: GuardianSettings;
    watches: GuardianWatch[];
    alerts: GuardianAlert[];
    last_run: GuardianCheckSummary | null;
    offline_notice: string;
    counts: AlertCounts;
};

export type GuardianOverviewArgs = {
    without_watches?: boolean;
};

export type GuardianSettings = {
    auto_check: boolean;
    interval_hours: number;
};

export type GuardianStanding = {
    urgent: OpenAlert[];
    pending: number;
    settings: GuardianSettings;
    has_watches: boolean;
};

export type GuardianWatch = {
    id: string;
    kind: WatchKind;
    target: string;
    source_id: string | null;
    line_id: string | null;
    enabled: boolean;
    last_checked_at: string | null;
    last_outcome: string | null;
    created_at: string;
};

export type GuardianWatchesArgs = {
    ids?: string[] | null;
};

export type HardQuestion = {
    persona: QuestionPersona;
    question: string;
    support: QuestionSupport;
    about_sentence: string | null;
    block_id: string | null;
    source_ids: string[];
    references: string[];
    answer_guidance: string;
    origin: string;
};

export type HardwareProfile = "BASICO" | "ACELERADO" | "PROFESIONAL";

export type HealthDay = {
    slug: string;
    name: string;
    month: number;
    day: number;
    end_day: number | null;
    source_url: string;
    verified_on: string;
    organization: string;
};

export type HistoryArgs = {
    entity_type: string;
    entity_id: string;
};

export type HistoryEntry = {
    version: number;
    summary: string;
    created_at: string;
};

export type HomeArgs = {
    today: string;
};

export type HomeCounts = {
    projects: number;
    scripts: number;
    sessions: number;
    pieces: number;
    sources: number;
    ideas_new: number;
};

export type HomeView = {
    default_project: Project;
    scripts: ScriptSummary[];
    sessions: SessionSummary[];
    recoverable: SessionSummary[];
    missing: MissingOnDisk;
    in_progress: PieceView[];
    upcoming: CalendarEntry[];
    to_sign_again: PieceView[];
    counts: HomeCounts;
};

export type HookScore = {
    text: string;
    clarity: number;
    reasons: string[];
    misleading: boolean;
    origin: string;
};

export type HooksProposal = {
    hooks: HookScore[];
    model: string;
};

export type HostKind = "DESKTOP" | "BROWSER_DEV";

export type IdArg = {
    id: string;
};

export type Idea = {
    id: string;
    identity_id: string;
    line_id: string | null;
    title: string;
    summary: string;
    origin: IdeaOrigin;
    origin_ref: string;
    origin_date: string;
    audience: Audience | null;
    suggested_kind: PieceKind | null;
    rationale: string;
    source_ids: string[];
    status: IdeaStatus;
    priority: number;
    relevance: number;
    tags: string[];
    decision_reason: string | null;
    postponed_until: string | null;
    converted_script_id: string | null;
    created_at: string;
    updated_at: string;
};

export type IdeaConversion = {
    idea: Idea;
    script_id: string;
    piece_id: string;
};

export type IdeaConvertArgs = {
    id: string;
    project_id?: string | null;
};

export type IdeaCreateArgs = {
    title: string;
    summary?: string;
    origin: IdeaOrigin;
    origin_ref?: string;
    line_id?: string | null;
    audience?: Audience | null;
    suggested_kind?: PieceKind | null;
    source_ids?: string[];
    tags?: string[];
    priority?: number | null;
};

export type IdeaDecideArgs = {
    id: string;
    decision: IdeaDecision;
    reason?: string | null;
    postponed_until?: string | null;
};

export type IdeaDecision = "ACCEPT" | "POSTPONE" | "DISCARD" | "REOPEN";

export type IdeaOrigin = "OWN_PUBLICATION" | "PUBMED_QUERY" | "OPENALEX" | "CROSSREF" | "GUIDELINE" | "HEALTH_DAY" | "AUDIENCE_QUESTION" | "VERIFIED_MISINFORMATION" | "MANUAL" | "REUSED_TALK";

export type IdeaPatch = {
    title?: string | null;
    summary?: string | null;
    line_id?: string | null;
    audience?: Audience | null;
    suggested_kind?: PieceKind | null;
    priority?: number | null;
    tags?: string[] | null;
    source_ids?: string[] | null;
};

export type IdeaSource = {
    id: string;
    title: string;
    journal: string | null;
    year: number | null;
    doi: string | null;
    pmid: string | null;
    canonical_url: string;
    notices: SourceNotice[];
    validation_status: SourceValidationStatus;
    last_checked_at: string;
};

export type IdeaStatus = "NEW" | "ACCEPTED" | "POSTPONED" | "DISCARDED" | "CONVERTED";

export type IdeaSummary = {
    id: string;
    title: string;
    score: number;
    origin: IdeaOrigin;
    origin_date: string;
    line_name?: string | null;
    audience?: Audience | null;
    suggested_kind?: PieceKind | null;
    postponed_until?: string | null;
    tags: string[];
    has_warning: boolean;
};

export type IdeaUpdateArgs = {
    id: string;
    patch: IdeaPatch;
};

export type IdeaView = {
    idea: Idea;
    line_name: string | null;
    sources: IdeaSource[];
    explanation: RankingExplanation;
};

export type IdeasArgs = {
    status?: IdeaStatus | null;
    line_id?: string | null;
    origin?: IdeaOrigin | null;
    tag?: string | null;
};

export type IdeasRefreshArgs = {
    line_id?: string | null;
    today?: string | null;
    force?: boolean;
};

export type IdeasRefreshResult = {
    created: number;
    duplicates_skipped: number;
    feeds_ok: number;
    feeds_failed: number;
    feeds_skipped: number;
    offline: boolean;
    messages: string[];
};

export type IdentifierArg = {
    identifier: string;
};

export type Identity = {
    id: string;
    display_name: string;
    orcid_id: string | null;
    created_at: string;
    updated_at: string;
};

export type IdentityUpdateArgs = {
    display_name: string;
    orcid_id?: string | null;
};

export type ImageItem = {
    asset_id: string;
    placement: NormRect;
    opacity: number;
};

export type ImageUploadBeginArgs = {
    deck_id: string;
    original_name: string;
    license: string;
    source_url?: string | null;
};

export type ImportBeginArgs = {
    original_name: string;
    license: string;
    source_url?: string | null;
};

export type ImportDocumentArgs = {
    format: DocumentImportFormat;
    file_name: string;
    content_b64: string;
    title?: string | null;
    kind?: PieceKind | null;
    audience?: Audience | null;
    project_id?: string | null;
};

export type ImportDocumentResult = {
    script: Script;
    warnings: string[];
    serious: string[];
    paragraphs: number;
    privacy_critical: number | null;
};

export type ImportTalkArgs = {
    path: string;
    project_id?: string | null;
    title?: string | null;
};

export type ImportedFont = {
    id: string;
    family: string;
    style: string;
    display_name: string;
    weight: number;
    italic: boolean;
    format: FontFormat;
    path: string;
    sha256: string;
    size_bytes: number;
    original_name: string;
    license: string;
    source_url: string | null;
    embedding: FontEmbedding;
    subsetting: boolean;
    usage: FontUsage;
    present: boolean;
    created_at: string;
};

export type ImportedFontChoice = {
    font_id: string;
};

export type ImportedLogo = {
    asset_id: string;
};

export type IncidentKind = "DEVICE_DISCONNECTED" | "DEVICE_CHANGED" | "DEVICE_BUSY" | "PERMISSION_REVOKED" | "DROPPED_FRAMES" | "ENCODER_OVERLOAD" | "DISK_LOW" | "DISK_FULL" | "PROCESS_CRASHED" | "SYSTEM_SUSPEND" | "DISPLAY_CHANGED" | "BATTERY_LOW" | "PROTECTED_WINDOW" | "OTHER";

export type IncidentRecorded = {
    session_id: string;
    incident: CaptureIncident;
};

export type IngestReport = {
    session_id: string;
    tracks_ok: number;
    segments_checked: number;
    segments_hash_mismatch: string[];
    segments_missing: string[];
    segments_unreadable: string[];
    segments_short: string[];
    av_offset_start_ms: number | null;
    av_offset_end_ms: number | null;
    duration_ms: number;
    passed: boolean;
};

export type Insets = {
    top: number;
    right: number;
    bottom: number;
    left: number;
};

export type Job = {
    id: string;
    kind: string;
    class: JobClass;
    title: string;
    state: JobState;
    progress: number | null;
    step: string | null;
    project_id: string | null;
    subject: string | null;
    error: AppError | null;
    result: unknown | null;
    attempt: number;
    cancellable: boolean;
    created_at: string;
    started_at: string | null;
    finished_at: string | null;
};

export type JobClass = "HEAVY" | "NETWORK" | "LIGHT";

export type JobState = "QUEUED" | "RUNNING" | "SUCCEEDED" | "FAILED" | "CANCELLED" | "INTERRUPTED";

export type JobsListArgs = {
    only_active?: boolean;
    limit?: number | null;
    subject?: string | null;
};

export type KanbanArgs = {
    project_id?: string | null;
    line_id?: string | null;
    include_archived?: boolean;
};

export type KanbanColumn = {
    status: WorkflowStatus;
    pieces: PieceView[];
};

export type KeyArg = {
    key: string;
};

export type KeySetArgs = {
    provider_id: string;
    key: string;
};

export type Keyframe = {
    at_ns: number;
    value: number;
    easing: Easing;
};

export type KindArg = {
    kind: AiProviderKind;
};

export type KitArg = {
    kit: BrandKit;
};

export type KitDerivation = {
    kit: BrandKit;
    visual: VisualIdentity;
    colors: DerivedColors;
    checks: ContrastCheck[];
    failing: number;
    rec_warning: string | null;
    logos: LogoSet | null;
    logo_error: string | null;
    imported_logo: LogoAsset | null;
    video: VideoFrameLayout[];
    heading_font: ResolvedFont;
    body_font: ResolvedFont;
    footer_text: string;
    tokens: unknown;
};

export type KnownClaim = {
    claim_id: string;
    text: string;
    seen_at: string;
    place: string;
    passages: KnownPassage[];
    decisions: KnownDecision[];
};

export type KnownClaimsArgs = {
    piece_id: string;
};

export type KnownClaimsConfirmArgs = {
    reviewer_name: string;
    claims: KnownClaim[];
};

export type KnownDecision = {
    finding_id: string;
    message: string;
    note: string;
};

export type KnownPassage = {
    source_id: string;
    source_title: string;
    relation: EvidenceRelation;
    quote: string;
};

export type LeavingLine = {
    part: LeavingPart;
    sentences: MarkedSentence[];
    id: string;
    deck_id: string | null;
    slide_number: number;
    at_ns: number;
    recorded: TimeRange | null;
};

export type LeavingPart = "TITLE" | "REFERENCE" | "INTEREST" | "SPEECH" | "SUBTITLE" | "CARD" | "CITATION" | "PASSAGE" | "SLIDE" | "LABEL" | "DESCRIPTION" | "NOTES" | "NAME" | "QUOTE" | "REASON";

export type LengthGoal = "SHORT" | "LONG";

export type LibrarySearchArgs = {
    query: string;
    entity_types?: string[] | null;
    project_id?: string | null;
    status?: WorkflowStatus | null;
    tag?: string | null;
    limit?: number | null;
    asker?: string | null;
};

export type LibrarySearchHit = {
    entity_type: string;
    entity_id: string;
    project_id: string | null;
    project_name: string | null;
    title: string;
    snippet: string;
    status: string | null;
    tags: string[];
    kind: PieceKind | null;
    updated_at: string | null;
    at_ns?: number | null;
};

export type LibraryTree = {
    lines: LineNode[];
    unassigned: ProjectNode[];
};

export type LineDeleteResult = {
    deleted: boolean;
    archived: boolean;
    in_use_by: number;
};

export type LineNode = {
    line: EditorialLine;
    series: SeriesNode[];
    projects: ProjectNode[];
};

export type LogoAsset = {
    asset_id: string;
    format: string;
    path: string;
    sha256: string;
    width: number;
    height: number;
    original_name: string;
    license: string;
    source_url: string | null;
    notes: string[];
    present: boolean;
    problem: string | null;
};

export type LogoChoice = 
    | { kind: "NONE" }
    | { kind: "GENERATED" } & GeneratedLogo
    | { kind: "IMPORTED" } & ImportedLogo;

export type LogoColor = "PRIMARY" | "ACCENT" | "TEXT";

export type LogoDesign = {
    initials: string;
    shape: LogoShape;
    layout: LogoLayout;
    color: LogoColor;
    show_tagline: boolean;
};

export type LogoImportArgs = {
    file_name: string;
    content_b64: string;
    license: string;
    source_url?: string | null;
};

export type LogoLayer = {
    role: LogoLayerRole;
    d: string;
    fill: string;
    knockout: boolean;
};

export type LogoLayerRole = "SHAPE" | "INITIALS" | "NAME" | "TAGLINE";

export type LogoLayout = "MARK" | "HORIZONTAL" | "STACKED";

export type LogoRef = {
    asset_id: string;
    path: string;
    sha256: string;
};

export type LogoSet = {
    variants: LogoVariant[];
    mark: LogoVariant;
    notes: string[];
};

export type LogoShape = "CIRCLE" | "ROUNDED_SQUARE" | "NONE";

export type LogoVariant = {
    variant: LogoVariantKind;
    width: number;
    height: number;
    clear_space: number;
    layers: LogoLayer[];
    svg: string;
    backdrop: string;
};

export type LogoVariantKind = "COLOR" | "MONO" | "NEGATIVE";

export type LongSentence = {
    text: string;
    words: number;
    char_start: number;
    char_end: number;
};

export type LostCorrection = {
    id: string;
    start_ns: number;
    end_ns: number;
    heard: string;
    corrected: string;
};

export type LostSupport = {
    sentence: string;
    source_title: string;
};

export type LowerThirdOptions = {
    bar: BarColor;
    show_logo: boolean;
};

export type LowerThirdParams = {
    text: string;
    subtitle: string | null;
};

export type LowerThirdParamsInput = {
    text: string;
    subtitle?: string | null;
};

export type LowerThirdStyle = {
    font: string;
    text_color: string;
    bar_color: string;
    show_logo: boolean;
};

export type ManifestSource = {
    id: string;
    title: string;
    doi: string | null;
    pmid: string | null;
    validation_status: SourceValidationStatus;
    notices: SourceNotice[];
    last_checked_at: string;
};

export type ManualSourceArgs = {
    title: string;
    authors?: string[];
    journal?: string | null;
    year?: number | null;
    url?: string | null;
    identifier?: string | null;
    evidence_type?: EvidenceType | null;
};

export type MarkedSentence = {
    text: string;
    is_new: boolean;
};

export type MarkerArgs = {
    session_id: string;
    kind: MarkerKind;
    label: string;
    script_id?: string | null;
    scene_id?: string | null;
};

export type MarkerItem = {
    label: string;
};

export type MarkerKind = "SCRIPT_CHANGE" | "SCENE_START" | "GOOD_TAKE" | "BAD_TAKE" | "IMPROVISATION" | "PAUSE" | "RESUME" | "INCIDENT" | "USER";

export type MaskEffect = "BLUR" | "PIXELATE" | "SOLID";

export type MaskItem = {
    effect: MaskEffect;
    x: Keyframe[];
    y: Keyframe[];
    w: Keyframe[];
    h: Keyframe[];
    strength: number;
    needs_manual_review: boolean;
    privacy_finding_id: string | null;
    more_finding_ids?: string[] | null;
    track_id?: string | null;
};

export type MaskItemInput = {
    effect: MaskEffect;
    x: Keyframe[];
    y: Keyframe[];
    w: Keyframe[];
    h: Keyframe[];
    strength: number;
    needs_manual_review: boolean;
    privacy_finding_id?: string | null;
    more_finding_ids?: string[] | null;
    track_id?: string | null;
};

export type MaskProposal = {
    finding_id: string;
    track_id: string;
    range: TimeRange;
    effect: MaskEffect;
    x: Keyframe[];
    y: Keyframe[];
    w: Keyframe[];
    h: Keyframe[];
    needs_manual_review: boolean;
    note: string;
    format: string | null;
    frame_width: number | null;
    frame_height: number | null;
};

export type MeasuredBlock = {
    label: string;
    kind: MeasuredBlockKind;
    unit_id?: string | null;
    heading?: string | null;
    text: string;
    chars: number;
    limit: number;
    over: boolean;
};

export type MeasuredBlockKind = "CONTENT" | "CLOSING";

export type MediaItem = {
    session_id: string;
    track_id: string;
    source: TimeRange;
    crop: NormRect | null;
    placement: NormRect | null;
    shape: MediaShape | null;
    gain_db: number;
    muted: boolean;
};

export type MediaItemInput = {
    session_id: string;
    track_id: string;
    source: TimeRange;
    crop?: NormRect | null;
    placement?: NormRect | null;
    shape?: MediaShape | null;
    gain_db?: number;
    muted?: boolean;
};

export type MediaShape = "RECTANGLE" | "ROUNDED" | "CIRCLE";

export type MeshDescriptor = {
    ui: string;
    name: string;
    scope_note: string | null;
    entry_terms: string[];
    tree_numbers: string[];
    retrieved_at: string;
};

export type MeshLookupGroup = {
    term: string;
    from_catalog: boolean;
    total: number;
    descriptors: MeshDescriptor[];
    not_found: string[];
    query_translation: string | null;
};

export type MeshStatus = "CONFIRMED" | "PENDING" | "KEYWORDS_ONLY";

export type MeshTerm = {
    ui: string;
    name: string;
    retrieved_at: string;
};

export type MissingMedia = {
    project: string;
    path: string;
    recordings: string[];
    files: number;
};

export type MissingOnDisk = {
    away: string[];
    incomplete: string[];
};

export type ModelDownloadArgs = {
    id: string;
    consent: boolean;
};

export type ModelPurpose = "ASR" | "VAD";

export type ModelRow = {
    id: string;
    label: string;
    purpose: ModelPurpose;
    file_name: string;
    url: string;
    origin_host: string;
    size_bytes: number;
    sha256: string;
    license: string;
    ram_mib: number;
    note: string;
    installed: boolean;
    installed_path: string | null;
    read_only: boolean;
    is_default: boolean;
    recommended: boolean;
};

export type NameSourcesArgs = {
    piece_id: string;
    source_ids: string[];
};

export type NewProject = {
    name: string;
    description?: string;
    line_id?: string | null;
    series_id?: string | null;
};

export type NormRect = {
    x: number;
    y: number;
    w: number;
    h: number;
};

export type NotesSetArgs = {
    session_id: string;
    text: string;
    before?: string | null;
};

export type Notice = {
    level: string;
    message: string;
};

export type NoveltiesArgs = {
    focus_area_id?: string | null;
};

export type NoveltiesOutcome = {
    ok: number;
    failed: number;
    skipped: number;
    rate_limited: number;
    offline: boolean;
    new_items: number;
    messages: string[];
};

export type NoveltiesRefreshArgs = {
    focus_area_id?: string | null;
    force?: boolean;
};

export type NoveltiesSeenArgs = {
    until: string;
};

export type NoveltiesSummary = {
    areas: string[];
    articles: number;
    guidelines: number;
    unseen: number;
    searches: number;
    answered: number;
    last_success_at: string | null;
    offline_mode: boolean;
};

export type NoveltiesView = {
    offline_mode: boolean;
    auto_refresh: boolean;
    note: string;
    last_success_at: string | null;
    seen_until: string;
    areas: NoveltyAreaView[];
    articles: NoveltyItem[];
    guidelines: NoveltyItem[];
    strategies: StrategyView[];
    alerts: NoveltyAlert[];
};

export type NoveltyAlert = {
    provider: string;
    provider_label: string;
    outcome: string;
    message: string;
    next_attempt_at: string | null;
    strategies: number;
};

export type NoveltyAreaView = {
    id: string;
    label: string;
    mesh_status: MeshStatus;
};

export type NoveltyIdeaArgs = {
    source_id: string;
};

export type NoveltyIdeaResult = {
    idea_id: string;
    created: boolean;
};

export type NoveltyItem = {
    source_ids: string[];
    title: string;
    language?: string | null;
    citation: string;
    doi?: string | null;
    pmid?: string | null;
    publication_types: string[];
    text_availability: TextAvailability;
    notices: SourceNotice[];
    first_seen_at: string;
    found_by: number[];
    idea_id?: string | null;
};

export type NoveltySighting = {
    strategy_id: string;
    first_seen_at: string;
    last_seen_at: string;
};

export type NoveltySightingsArgs = {
    source_ids: string[];
};

export type OccupationArgs = {
    occupation: string;
};

export type OfflineArgs = {
    offline: boolean;
};

export type OnboardingCompleteArgs = {
    skipped?: boolean;
};

export type OneTakeAcceptArgs = {
    session_id: string;
    proposal_ids: string[];
};

export type OneTakeAcceptance = {
    master_piece_id: string;
    pieces: ContentPiece[];
};

export type OpenAlert = {
    id: string;
    kind: AlertKind;
    title: string;
    pieces: PieceName[];
};

export type OptionalProjectArg = {
    project_id?: string | null;
};

export type OrcidApplyResult = {
    profile: BrandProfile;
    affiliations_added: number;
    works_available: number;
};

export type OrcidArg = {
    orcid_id: string;
};

export type OrcidImport = {
    orcid_id: string;
    full_name: string | null;
    affiliations: Affiliation[];
    works: SourceRecord[];
    unresolved_titles: string[];
    unchecked_count: number;
    fetched_at: string;
};

export type OrcidImportInput = {
    orcid_id: string;
    full_name?: string | null;
    affiliations: AffiliationInput[];
    works: SourceRecordInput[];
    unresolved_titles: string[];
    unchecked_count?: number;
    fetched_at: string;
};

export type Palette = {
    primary: string;
    secondary: string;
    accent: string;
    text: string;
    background: string;
};

export type PaletteHarmony = "MONOCHROME" | "ANALOGOUS" | "COMPLEMENTARY" | "SPLIT_COMPLEMENTARY" | "TRIADIC";

export type PaletteProposal = {
    id: string;
    harmony: PaletteHarmony;
    scheme: PaletteScheme;
    label: string;
    description: string;
    palette: Palette;
    primary_adjusted: boolean;
};

export type PaletteScheme = "LIGHT" | "DARK";

export type PaletteToken = "PRIMARY" | "SECONDARY" | "ACCENT" | "TEXT" | "BACKGROUND";

export type PauseArgs = {
    title: string;
    seconds: number;
    fails?: boolean;
};

export type PendingAiRequest = {
    token: string;
    preview: AiRequestPreview;
};

export type PickFileArgs = {
    extensions?: string[];
};

export type PictureLocation = {
    path: string;
    rect: NormRect;
};

export type PieceArg = {
    piece_id: string;
};

export type PieceBehind = {
    piece_id: string;
    edl_id: string;
    title: string;
    is_signed: boolean;
    corrections: ChangedWords[];
    removed: TimeRange[];
    by_hand: string[];
    locked_track: string | null;
};

export type PieceCreateArgs = {
    project_id: string;
    kind: PieceKind;
    title: string;
    script_id?: string | null;
    session_id?: string | null;
    audience?: Audience | null;
    scheduled_for?: string | null;
    tags?: string[];
};

export type PieceDeckRow = {
    deck_id: string;
    title: string;
    revision: number;
    claim_ids: string[];
    covered_by_signature: boolean;
    privacy_critical_pending: number | null;
    unread_pictures: number;
};

export type PieceFindingResolveArgs = {
    piece_id: string;
    finding_id: string;
    resolved: boolean;
    note?: string;
};

export type PieceKind = "SHORT_VIDEO_VERTICAL" | "LONG_VIDEO_HORIZONTAL" | "SCREEN_TUTORIAL" | "POST_LINKEDIN" | "POST_INSTAGRAM" | "POST_X" | "POST_FACEBOOK" | "THREAD" | "NEWSLETTER" | "CAROUSEL" | "SLIDE_DECK" | "RESEARCH_SUMMARY" | "VIDEO_CAPTION" | "SCRIPT";

export type PieceName = {
    id: string;
    title: string;
    kind: PieceKind;
    audience: Audience | null;
    created_at: string;
};

export type PiecePatch = {
    title?: string | null;
    status?: WorkflowStatus | null;
    scheduled_for?: string | null;
    tags?: string[] | null;
    audience?: Audience | null;
    project_id?: string | null;
};

export type PieceReview = {
    id: string;
    piece_id: string;
    status: ReviewStatus;
    claims: Claim[];
    source_ids: string[];
    piece_findings: ReviewFinding[];
    text_blocking: string[];
    blocking_count: number;
    review_count: number;
    human_approved: boolean;
    is_excluded: boolean;
    last_review_event_id: string | null;
    limitations: string[];
    generated_at: string;
};

export type PieceReviewInfo = {
    piece_id: string;
    piece_title: string;
    review_status: string;
    human_approved: boolean;
    draft_reasons: string[];
};

export type PieceUpdateArgs = {
    id: string;
    patch: PiecePatch;
};

export type PieceView = {
    piece: ContentPiece;
    project_name: string;
    line_id: string | null;
};

export type PiecesBehindArgs = {
    session_id: string;
    changes?: TextChanges;
};

export type PipelineStatus = {
    session_id: string;
    steps: PipelineStep[];
    running: boolean;
    job_id: string | null;
    updated_at: string;
};

export type PipelineStep = {
    id: string;
    label: string;
    state: PipelineStepState;
    job_id: string | null;
    message: string | null;
};

export type PipelineStepState = "PENDING" | "RUNNING" | "DONE" | "WARNING" | "SKIPPED" | "FAILED" | "CANCELLED";

export type PlatformAdaptation = {
    platform: string;
    label: string;
    items: string[];
    char_counts: number[];
    limit: number;
    over_limit: boolean;
    warnings: string[];
    serious: string[];
    references: string[];
    coi_statements: string[];
    source_block_ids: string[];
};

export type PlatformLimits = {
    linkedin: number;
    instagram: number;
    x: number;
    facebook: number;
};

export type PlatformReport = {
    host: HostKind;
    os: string;
    os_version: string;
    arch: string;
    display_server: string;
    cpu_cores: number;
    ram_bytes: number;
    profile: HardwareProfile;
    profile_note: string;
    ffmpeg_version: string | null;
    capabilities: Capability[];
    app_version: string;
};

export type PlatformTextSpec = {
    id: string;
    label: string;
    max_chars: number;
    threaded: boolean;
    max_hashtags: number;
    include_references: boolean;
    notes: string;
    reviewed_on: string;
};

export type PlatformTextSpecsSaveArgs = {
    specs: PlatformTextSpec[];
    before?: PlatformTextSpec[] | null;
};

export type PreflightArgs = {
    config: RecordingConfig;
};

export type PreflightCheck = {
    id: string;
    label: string;
    outcome: CheckOutcome;
    message: string;
    recovery: string | null;
};

export type PreflightCheckSummary = {
    id: string;
    label: string;
    outcome: PreflightOutcome;
    count: number;
};

export type PreflightOutcome = "OK" | "WARNING" | "ERROR" | "NOT_AVAILABLE";

export type PreflightReport = {
    session: RecordingSession | null;
    checks: PreflightCheck[];
    ready: boolean;
    preview_streams: PreviewStream[];
    estimated_bytes_per_minute: number;
    disk_free_bytes: number;
    estimated_minutes_available: number;
};

export type PreflightSummary = {
    errors: number;
    warnings: number;
    acknowledged: boolean;
    checks: PreflightCheckSummary[];
};

export type PreparedQuestions = {
    questions: HardQuestion[];
    claims: number;
    asked_claims: number;
};

export type PreviewArgs = {
    edl: EditDecisionListInput;
    range: TimeRange;
};

export type PreviewStream = {
    kind: TrackKind;
    stream_id: string;
};

export type PreviewTextsArgs = {
    edl: EditDecisionListInput;
};

export type PrivacyCategory = "NIF_NIE" | "PHONE" | "EMAIL" | "ADDRESS" | "PERSON_NAME" | "AGE_OR_DATE" | "MEDICAL_RECORD_NUMBER" | "HOSPITAL_ID" | "HEALTH_CARD_NUMBER" | "COMBINATION" | "OTHER";

export type PrivacyFinding = {
    id: string;
    subject_type: string;
    subject_id: string;
    category: PrivacyCategory;
    severity: PrivacySeverity;
    location: FindingLocation;
    excerpt_masked: string;
    detector: string;
    rule: string;
    confidence: number;
    resolution: FindingResolution;
    resolved_at: string | null;
    resolution_note: string | null;
    created_at: string;
};

export type PrivacySeverity = "LOW" | "MEDIUM" | "CRITICAL";

export type ProfileSaveArgs = {
    profile: BrandProfileInput;
    before?: BrandProfileInput | null;
};

export type Project = {
    id: string;
    identity_id: string;
    line_id: string | null;
    series_id: string | null;
    name: string;
    description: string;
    root_dir: string;
    status: WorkflowStatus;
    tags: string[];
    archived: boolean;
    created_at: string;
    updated_at: string;
};

export type ProjectContents = {
    pieces: number;
    scripts: number;
    sessions: number;
    decks: number;
};

export type ProjectDeleteArgs = {
    id: string;
    confirm_name: string;
};

export type ProjectDeleteResult = {
    project_id: string;
    root_dir: string;
    originals_bytes_kept: number;
    note: string;
};

export type ProjectDetail = {
    project: Project;
    root_present: boolean;
    missing_recordings: number;
    pieces: ContentPiece[];
    scripts: ScriptSummary[];
    sessions: SessionSummary[];
    missing: MissingOnDisk;
    assets: AssetClassUsage[];
    folders: ProjectFolder[];
};

export type ProjectFetchArgs = {
    id: string;
    folder: string;
};

export type ProjectFetchResult = {
    copied: number;
    conflicts: string[];
    incomplete: number;
};

export type ProjectFolder = {
    folder: string;
    files: number;
    bytes: number;
};

export type ProjectIdArg = {
    project_id: string;
};

export type ProjectListArgs = {
    include_archived?: boolean;
};

export type ProjectNode = {
    project: Project;
    pieces: number;
    scripts: number;
    sessions: number;
    decks: number;
};

export type ProjectPatch = {
    name?: string | null;
    description?: string | null;
    status?: WorkflowStatus | null;
    tags?: string[] | null;
    archived?: boolean | null;
    line_id?: string | null;
    series_id?: string | null;
};

export type ProjectPurgeArgs = {
    id: string;
    confirm_name: string;
    confirm_phrase: string;
    root_present?: boolean | null;
};

export type ProjectRelocateArgs = {
    id: string;
    new_root: string;
    takes_over?: boolean;
};

export type ProjectUpdateArgs = {
    id: string;
    patch: ProjectPatch;
};

export type PrompterMode = "voice" | "fixed";

export type PrompterProgress = {
    session_id: string;
    script_id: string;
    word_index: number;
    confidence: number;
    mode: PrompterMode;
};

export type PrompterStartArgs = {
    session_id: string;
    script_id: string;
    from_word_index?: number | null;
};

export type PrompterStatus = {
    mode: PrompterMode;
    reason: string | null;
    model: string | null;
    total_words: number;
    latency_ms: number;
};

export type PronunciationHint = {
    term: string;
    say_as: string;
};

export type ProvenanceSpan = {
    range: TimeRange;
    text: string;
    clip_candidate_id: string | null;
    transcript_segment_ids: string[];
};

export type ProviderCapabilities = {
    kind: AiProviderKind;
    supports_json_schema: boolean;
    supports_streaming: boolean;
    max_context_tokens: number | null;
    input_price_per_mtok: number | null;
    output_price_per_mtok: number | null;
    data_policy_url: string;
    data_handling_note: string;
};

export type ProviderDefaults = {
    kind: AiProviderKind;
    label: string;
    base_url: string;
    model: string;
    task_models: Record<string, string>;
    rationale: string;
};

export type ProviderEntry = {
    config: ProviderSummary;
    capabilities: ProviderCapabilities;
    task_models: Record<string, string>;
    host: string;
    loopback: boolean;
    key_refused: boolean;
};

export type ProviderIdArg = {
    provider_id: string;
};

export type ProviderIssue = {
    provider: string;
    message: string;
};

export type ProviderKeyArgs = {
    provider: string;
    key: string;
};

export type ProviderOutcome = "OK" | "OFFLINE" | "RATE_LIMITED" | "ERROR";

export type ProviderSaveArgs = {
    id?: string | null;
    kind: AiProviderKind;
    label: string;
    base_url?: string | null;
    model: string;
    enabled: boolean;
    tasks: AiTask[];
    task_models?: Record<string, string> | null;
    timeout_secs?: number | null;
    max_output_tokens?: number | null;
    input_price_per_mtok?: number | null;
    output_price_per_mtok?: number | null;
};

export type ProviderSummary = {
    id: string;
    kind: AiProviderKind;
    label: string;
    base_url: string;
    model: string;
    enabled: boolean;
    has_key: boolean;
    tasks: AiTask[];
    timeout_secs: number;
    max_output_tokens: number;
};

export type ProviderTestResult = {
    model: string;
    reply: string;
    input_tokens: number;
    output_tokens: number;
    latency_ms: number;
};

export type Publication = {
    piece: ContentPiece;
    script_id: string;
    line_id?: string | null;
    audience: Audience;
    length_goal: LengthGoal;
    origin: PublicationOrigin;
    brief: string;
    variant_axis?: VariantAxis | null;
    include_references: boolean;
    include_coi: boolean;
    number_units: boolean;
    deck_id?: string | null;
    units: PublicationUnit[];
    rules: PublicationRules;
    word_count: number;
    version: number;
};

export type PublicationAiKind = "DRAFT" | "REWRITE" | "ADAPT" | "HOOKS";

export type PublicationAiPrepareArgs = {
    kind: PublicationAiKind;
    piece_id: string;
    unit_id?: string | null;
    instruction?: string | null;
    audience?: Audience | null;
    target_kind?: PieceKind | null;
};

export type PublicationAiResult = 
    | { type: "DRAFT" } & DraftProposal
    | { type: "REWRITE" } & RewriteProposal
    | { type: "ADAPT" } & AdaptProposal
    | { type: "HOOKS" } & HooksProposal;

export type PublicationAiStatus = {
    available: boolean;
    offline: boolean;
    claude: boolean;
    tasks: PublicationAiTaskStatus[];
    note: string;
};

export type PublicationAiTaskStatus = {
    kind: PublicationAiKind;
    available: boolean;
    provider_label?: string | null;
    model?: string | null;
};

export type PublicationCheck = {
    rules: PublicationRules;
    items: MeasuredBlock[];
    body_chars: number;
    total_chars: number;
    words: number;
    over_limit: boolean;
    hashtags: string[];
    warnings: PublicationCheckItem[];
    references: string[];
    reference_ids: string[];
    resting_sources: string[];
    unresolved_sources: number;
    coi_statements: string[];
    sponsored: boolean;
    sponsorship_notice: string | null;
    opening: HookScore | null;
};

export type PublicationCheckItem = {
    code: string;
    message: string;
    unit_id?: string | null;
    blocking: boolean;
};

export type PublicationCreateArgs = {
    kind: PieceKind;
    title?: string | null;
    audience?: Audience | null;
    line_id?: string | null;
    project_id?: string | null;
    length_goal?: LengthGoal | null;
    origin_kind?: PublicationOriginKind | null;
    origin_id?: string | null;
    brief?: string;
};

export type PublicationDeckArgs = {
    piece_id: string;
    deck_id?: string | null;
};

export type PublicationExport = {
    title: string;
    kind_label: string;
    platform_label: string;
    audience_label: string;
    file_name: string;
    content: string;
    publishable: string;
    replies: string[];
    items: MeasuredBlock[];
    references: string[];
    coi_statements: string[];
    draft: boolean;
    draft_reasons: string[];
    fingerprint: string;
};

export type PublicationExportArgs = {
    piece_id: string;
    format: PublicationExportFormat;
};

export type PublicationExportFormat = "TEXT" | "MARKDOWN";

export type PublicationExportSaveArgs = {
    piece_id: string;
    extension: string;
    content_b64: string;
    fingerprint: string;
};

export type PublicationExportSaved = {
    path: string;
    draft: boolean;
};

export type PublicationFamilyMember = {
    piece_id: string;
    title: string;
    kind: PieceKind;
    kind_label: string;
    audience?: Audience | null;
    status: WorkflowStatus;
    is_original: boolean;
    axis?: VariantAxis | null;
    check?: VariantCheck | null;
    reason: string | null;
};

export type PublicationGate = {
    available: boolean;
    review_status: ReviewStatus;
    human_approved: boolean;
    blocking: string[];
    draft_only_reasons: string[];
    can_approve: boolean;
};

export type PublicationIdArg = {
    piece_id: string;
};

export type PublicationKindArgs = {
    piece_id: string;
    kind: PieceKind;
};

export type PublicationKindInfo = {
    kind: PieceKind;
    label: string;
    description: string;
    rules: PublicationRules;
};

export type PublicationLimitOrigin = "PLATFORM_SPEC" | "EDITORIAL_GUIDE" | "NONE";

export type PublicationListItem = {
    piece: ContentPiece;
    script_id: string;
    line_id?: string | null;
    kind_label: string;
    platform: string;
    platform_label: string;
    units: number;
    chars: number;
    limit: number;
    over_limit: boolean;
    excerpt: string;
    variant_axis?: VariantAxis | null;
    variants: number;
    origin_kind: PublicationOriginKind;
};

export type PublicationOrigin = {
    kind: PublicationOriginKind;
    id?: string | null;
    label: string;
};

export type PublicationOriginKind = "BLANK" | "SOURCE" | "IDEA" | "SCRIPT" | "TRANSCRIPT" | "VARIANT";

export type PublicationRestoreArgs = {
    piece_id: string;
    version: number;
};

export type PublicationRules = {
    kind: PieceKind;
    kind_label: string;
    platform: string;
    platform_label: string;
    multi_unit: boolean;
    supports_headings: boolean;
    max_chars: number;
    unit_max_chars: number;
    heading_max_chars: number;
    subject_max_chars: number;
    preheader_max_chars: number;
    max_units: number;
    max_hashtags: number;
    short_goal_chars: number;
    references_inline: boolean;
    limit_origin: PublicationLimitOrigin;
    limit_note: string;
    reviewed_on: string;
};

export type PublicationSaveArgs = {
    piece_id: string;
    title: string;
    audience: Audience;
    line_id?: string | null;
    platform?: string | null;
    length_goal: LengthGoal;
    brief?: string;
    include_references: boolean;
    include_coi: boolean;
    number_units: boolean;
    scheduled_for?: string | null;
    units: PublicationUnit[];
    before?: unknown | null;
};

export type PublicationSearchArgs = {
    text: string;
};

export type PublicationSnapshotArgs = {
    piece_id: string;
    summary?: string;
};

export type PublicationSourceArgs = {
    piece_id: string;
    source_id: string;
};

export type PublicationStatusArgs = {
    piece_id: string;
    status: WorkflowStatus;
};

export type PublicationUnit = {
    id: string;
    role: UnitRole;
    heading?: string | null;
    text: string;
    source_ids: string[];
};

export type PublicationVariantArgs = {
    piece_id: string;
    audience?: Audience | null;
    kind?: PieceKind | null;
    units?: PublicationUnit[] | null;
};

export type PurgeResult = {
    files_removed: number;
    bytes_freed: number;
};

export type QuestionPersona = "PATIENT" | "CRITIC" | "COLLEAGUE" | "JOURNALIST" | "SCIENTIFIC_COMMITTEE";

export type QuestionSupport = "BACKED" | "CITED" | "HYPOTHETICAL" | "UNSUPPORTED";

export type QuickScriptArgs = {
    title?: string | null;
    notes: string;
    project_id?: string | null;
};

export type QuoteElement = {
    text: string;
    attribution: string;
    source_id: string | null;
    style: TextStyle;
};

export type QuoteElementInput = {
    text: string;
    attribution: string;
    source_id?: string | null;
    style: TextStyleInput;
};

export type RankingArgs = {
    line_id?: string | null;
};

export type RankingContribution = {
    feature: string;
    label: string;
    points: number;
};

export type RankingExplanation = {
    score: number;
    contributions: RankingContribution[];
    learned: boolean;
};

export type RankingState = {
    enabled: boolean;
    line_id: string | null;
    reset_at: string | null;
    half_life_days: number;
    events_used: number;
    weights: RankingWeight[];
    note: string;
};

export type RankingWeight = {
    feature: string;
    label: string;
    weight: number;
    positive: number;
    negative: number;
};

export type ReadabilityMetrics = {
    words: number;
    sentences: number;
    syllables: number;
    characters: number;
    avg_sentence_words: number;
    max_sentence_words: number;
    fernandez_huerta: number | null;
    szigriszt_pazos: number | null;
    inflesz_level: string | null;
    term_density: number;
    technical_terms: TechnicalTermCount[];
    long_sentences: LongSentence[];
    estimated_seconds: number;
    pace_wpm: number;
    disclaimer: string;
};

export type ReconcileResult = {
    assets_checked: number;
    assets_missing: number;
    assets_restored: number;
    sessions_checked: number;
    broken: BrokenReference[];
};

export type RecordingConfig = {
    project_id?: string | null;
    title: string;
    tracks: TrackRequest[];
    segment_ms: number;
    video_kbps_estimate: number;
    destination_dir?: string | null;
    record_clicks?: boolean;
    script_queue?: string[];
    min_free_disk_mib: number;
};

export type RecordingSession = {
    schema_version: number;
    id: string;
    project_id: string | null;
    title: string;
    state: SessionState;
    root_dir: string;
    started_at: string;
    ended_at: string | null;
    duration_ns: number;
    segment_ms: number;
    tracks: Track[];
    markers: SessionMarker[];
    incidents: CaptureIncident[];
    pauses: TimeRange[];
    recovered: boolean;
    app_version: string;
    platform: string;
};

export type RecordingStateChanged = {
    session_id: string;
    state: SessionState;
};

export type RecoverableSession = {
    id: string;
    title: string;
    started_at: string;
    has_files: boolean;
};

export type RecoveryReport = {
    session: RecordingSession;
    segments_verified: number;
    segments_recovered: number;
    segments_damaged: string[];
    unreadable_files: string[];
    recovered_ms: number;
    orphan_process_stopped: boolean;
};

export type ReferenceFormat = "RIS" | "BIBTEX" | "VANCOUVER";

export type ReferencesExportArgs = {
    source_ids: string[];
    format: ReferenceFormat;
};

export type ReferencesExportResult = {
    text: string;
    count: number;
    missing: string[];
    undecided: string[];
};

export type RegionHighlightItem = {
    x: Keyframe[];
    y: Keyframe[];
    w: Keyframe[];
    h: Keyframe[];
    focus: boolean;
    dim_opacity: number;
    color: string | null;
    needs_manual_review: boolean;
};

export type RegionHighlightItemInput = {
    x: Keyframe[];
    y: Keyframe[];
    w: Keyframe[];
    h: Keyframe[];
    focus: boolean;
    dim_opacity: number;
    color?: string | null;
    needs_manual_review: boolean;
};

export type RegionHighlightParams = {
    region: NormRect;
    focus: boolean;
    text: string;
    element: string;
};

export type Remedy = {
    label: string;
    method: string;
    id: string;
};

export type RenderedPreview = {
    path: string;
    duration_ms: number;
    width: number;
    height: number;
};

export type Replacement = {
    from: string;
    to: string;
};

export type ResolvedFont = {
    family: string;
    builtin: FontFamily | null;
    path: string | null;
    pdf: boolean;
    subset: boolean;
};

export type ReuseResult = {
    script: Script;
    provenance: ScriptProvenanceRow[];
    warnings: string[];
};

export type ReuseTranscriptArgs = {
    session_id: string;
    title?: string | null;
    kind?: PieceKind | null;
    audience?: Audience | null;
    from_ns?: number | null;
    to_ns?: number | null;
};

export type RevalidationOutcome = {
    source: SourceRecord;
    outcome: RevalidationResult;
    new_notices: SourceNotice[];
    changed: boolean;
    silent: SourceProvider[];
};

export type RevalidationResult = "OK" | "NOT_FOUND" | "OFFLINE" | "SKIPPED" | "PARTIAL";

export type RevalidationSummary = {
    checked: number;
    offline: number;
    changed: number;
    skipped: number;
    partial: number;
    silent: SourceProvider[];
};

export type ReviewDecision = "APPROVED" | "CHANGES_REQUESTED" | "EXCLUDED";

export type ReviewEvent = {
    id: string;
    piece_id: string;
    reviewer_name: string;
    decision: ReviewDecision;
    note: string;
    source_versions: SourceVersionRef[];
    content_hash: string;
    signature: string;
    signed_at: string;
};

export type ReviewFinding = {
    id: string;
    rule: string;
    severity: ReviewSeverity;
    message: string;
    claim_id: string | null;
    source_id: string | null;
    sentence: string | null;
    suggestion: string | null;
    detector: string;
    resolved: boolean;
    resolution_note: string | null;
};

export type ReviewInvalidated = {
    piece_ids: string[];
    reason: string;
};

export type ReviewSeverity = "INFO" | "REVIEW" | "BLOCKING";

export type ReviewStatus = "NO_EVALUADO" | "VERIFICADO" | "REVISAR" | "EVIDENCIA_INSUFICIENTE" | "BLOQUEADO";

export type ReviewedAlertsArgs = {
    most: number;
};

export type RewriteProposal = {
    unit_id: string;
    original: string;
    text: string;
    check: VariantCheck;
    model: string;
};

export type SafetyCheckArgs = {
    session_id: string;
    range: TimeRange;
    removed?: TimeRange[];
};

export type SafetyIssue = {
    rule: string;
    message: string;
    range: TimeRange | null;
    blocking: boolean;
};

export type SaveArgs = {
    kit: BrandKit;
    summary?: string | null;
    before?: BrandKit | null;
};

export type ScanExportArgs = {
    piece_id: string;
    file: string;
    every_ms?: number | null;
    export_id?: string | null;
    edl_id?: string | null;
    edl_revision?: number | null;
    draft?: boolean | null;
    burned_text?: BurnedText[] | null;
};

export type ScanFramesArgs = {
    session_id: string;
    track_id: string;
    every_ms?: number | null;
};

export type ScanTextArgs = {
    subject_type: string;
    subject_id: string;
    text: string;
    persist?: boolean;
};

export type Scene = {
    id: string;
    title: string;
    blocks: ScriptBlock[];
    estimated_seconds: number;
    notes: string;
};

export type SceneInput = {
    id: string;
    title: string;
    blocks: ScriptBlockInput[];
    estimated_seconds: number;
    notes: string;
};

export type ScreenClick = {
    id: string;
    at_ns: number;
    x: number;
    y: number;
};

export type ScreenElement = {
    id: string;
    text: string;
    rect: NormRect;
    first_seen_ns: number;
    last_seen_ns: number;
    sensitive: boolean;
};

export type ScreenMap = {
    available: boolean;
    elements: ScreenElement[];
    clicks: ScreenClick[];
    frames_read: number;
    note: string | null;
};

export type ScreenRegion = {
    x: number;
    y: number;
    width: number;
    height: number;
};

export type Script = {
    id: string;
    project_id: string | null;
    line_id: string | null;
    series_id: string | null;
    title: string;
    kind: PieceKind;
    audience: Audience;
    status: ScriptStatus;
    scenes: Scene[];
    editor_state: string | null;
    variant_of: string | null;
    version: number;
    estimated_seconds: number;
    word_count: number;
    created_at: string;
    updated_at: string;
};

export type ScriptAdaptArgs = {
    script_id: string;
    platform: string;
};

export type ScriptAdaptation = {
    original: string;
    text: string;
    check: VariantCheck;
    platform: string;
    adaptation: PlatformAdaptation;
    model: string;
};

export type ScriptBlock = {
    id: string;
    kind: ScriptBlockKind;
    text: string;
    claim_ids: string[];
    source_ids: string[];
    pause_ms: number | null;
    pronunciation: PronunciationHint[];
};

export type ScriptBlockInput = {
    id: string;
    kind: ScriptBlockKind;
    text: string;
    claim_ids: string[];
    source_ids: string[];
    pause_ms?: number | null;
    pronunciation: PronunciationHint[];
};

export type ScriptBlockKind = "HOOK" | "CONTEXT" | "THESIS" | "EXPLANATION" | "EVIDENCE_LIMITS" | "CLOSING" | "CALL_TO_ACTION" | "NOTE" | "FREE";

export type ScriptChanges = {
    script_id: string | null;
    script_title: string;
    sentences: ChangedSentence[];
};

export type ScriptComment = {
    id: string;
    script_id: string;
    block_id: string | null;
    body: string;
    resolved: boolean;
    created_at: string;
    updated_at: string;
};

export type ScriptCommentAddArgs = {
    script_id: string;
    block_id?: string | null;
    body: string;
};

export type ScriptCommentResolveArgs = {
    id: string;
    resolved: boolean;
};

export type ScriptCreateArgs = {
    title: string;
    template_id?: string | null;
    kind?: PieceKind | null;
    audience?: Audience | null;
    project_id?: string | null;
    line_id?: string | null;
    seed_text?: string | null;
};

export type ScriptDiff = {
    from_label: string;
    to_label: string;
    title_from: string;
    title_to: string;
    blocks: BlockDiff[];
    changed: number;
    added: number;
    removed: number;
    is_reordered: boolean;
    words_from: number;
    words_to: number;
};

export type ScriptDiffArgs = {
    id: string;
    from_version: number;
    to_version?: number | null;
};

export type ScriptDraft = {
    blocks: DraftBlock[];
    unsupported_numbers: string[];
    model: string;
};

export type ScriptDuplicateArgs = {
    id: string;
    audience?: Audience | null;
};

export type ScriptExportArgs = {
    id: string;
    format: ScriptExportFormat;
};

export type ScriptExportBlock = {
    block_id: string;
    marks: string;
    pause: string;
};

export type ScriptExportFormat = "MARKDOWN" | "TEXT" | "TELEPROMPTER";

export type ScriptExportSaveArgs = {
    script_id: string;
    file_name: string;
    content_b64: string;
};

export type ScriptExportText = {
    file_name: string;
    content: string;
    references: string[];
    blocks: ScriptExportBlock[];
};

export type ScriptHooks = {
    hooks: HookScore[];
    model: string;
};

export type ScriptInput = {
    id: string;
    project_id?: string | null;
    line_id?: string | null;
    series_id?: string | null;
    title: string;
    kind: PieceKind;
    audience: Audience;
    status: ScriptStatus;
    scenes: SceneInput[];
    editor_state?: string | null;
    variant_of?: string | null;
    version: number;
    estimated_seconds: number;
    word_count: number;
    created_at: string;
    updated_at: string;
};

export type ScriptProvenanceRow = {
    block_id: string;
    session_id: string;
    transcript_id: string;
    start_ns: number;
    end_ns: number;
};

export type ScriptQuestions = {
    questions: HardQuestion[];
    model: string;
};

export type ScriptReply = {
    reply: CommentReply;
    model: string;
};

export type ScriptRewrite = {
    original: string;
    text: string;
    check: VariantCheck;
    model: string;
};

export type ScriptSaveArgs = {
    script: ScriptInput;
};

export type ScriptSnapshotArgs = {
    id: string;
    summary?: string;
};

export type ScriptStatus = "DRAFT" | "APPROVED" | "ARCHIVED";

export type ScriptStatusArgs = {
    id: string;
    status: ScriptStatus;
};

export type ScriptSummary = {
    id: string;
    title: string;
    status: ScriptStatus;
    kind: PieceKind;
    estimated_seconds: number;
    word_count: number;
    project_id: string | null;
    updated_at: string;
    notes_only: boolean;
};

export type ScriptTemplate = {
    id: string;
    label: string;
    kind: PieceKind;
    description: string;
    scenes: TemplateScene[];
    publication_kind?: PieceKind | null;
};

export type ScriptVersionArgs = {
    id: string;
    version: number;
};

export type SearchArgs = {
    query: string;
    entity_types?: string[] | null;
    project_id?: string | null;
    limit?: number | null;
};

export type SearchHit = {
    entity_type: string;
    entity_id: string;
    project_id: string | null;
    title: string;
    snippet: string;
};

export type SearchStrategy = {
    id: string;
    focus_area_id: string;
    provider: string;
    purpose: StrategyPurpose;
    query: string;
    explanation: string;
    origin: StrategyOrigin;
    enabled: boolean;
    recency_days: number;
    last_run_at: string | null;
    last_outcome: string | null;
    last_result_count: number | null;
    created_at: string;
    updated_at: string;
};

export type SectionFrameParams = {
    region: NormRect;
    scale: number;
    text: string;
    element: string;
};

export type SeedArg = {
    seed: string;
};

export type Segment = {
    index: number;
    file: string;
    start_ns: number;
    end_ns: number;
    size_bytes: number;
    sha256: string;
    recovered: boolean;
};

export type SegmentOp = "EQUAL" | "INSERT" | "DELETE";

export type SentenceArgs = {
    script_id?: string | null;
    piece_id?: string | null;
    text: string;
};

export type SentenceCorrection = {
    sentence: TranscriptSegmentInput;
    text: string;
};

export type SentencesCorrectArgs = {
    session_id: string;
    corrections: SentenceCorrection[];
};

export type Series = {
    id: string;
    line_id: string;
    name: string;
    description: string;
    created_at: string;
};

export type SeriesCreateArgs = {
    line_id: string;
    name: string;
    description?: string;
};

export type SeriesListArgs = {
    line_id?: string | null;
};

export type SeriesNode = {
    series: Series;
    projects: ProjectNode[];
};

export type SeriesUpdateArgs = {
    id: string;
    name: string;
    description?: string;
};

export type SessionArg = {
    session_id: string;
};

export type SessionMarker = {
    id: string;
    at_ns: number;
    kind: MarkerKind;
    label: string;
    script_id: string | null;
    scene_id: string | null;
};

export type SessionNotes = {
    session_id: string;
    text: string;
    updated_at: string | null;
};

export type SessionOverview = {
    session: RecordingSession;
    pipeline: PipelineStatus;
    derivatives: Derivatives | null;
    ingest: IngestReport | null;
    transcript_id: string | null;
    candidates: number;
    pieces: ContentPiece[];
    end_ns: number;
    missing_files: number;
    missing_folder: string | null;
};

export type SessionRenameArgs = {
    session_id: string;
    title: string;
};

export type SessionState = "IDLE" | "PREFLIGHT" | "READY" | "RECORDING" | "PAUSED" | "FINALIZING" | "RECOVERABLE" | "READY_TO_EDIT" | "FAILED";

export type SessionSummary = {
    id: string;
    title: string;
    state: SessionState;
    project_id: string | null;
    started_at: string;
    duration_ns: number;
    tracks: number;
    recovered: boolean;
    synthetic: boolean;
    has_transcript: boolean;
    clip_candidates: number;
    pieces: number;
};

export type SettingSetArgs = {
    key: string;
    value: unknown;
};

export type ShapeElement = {
    shape: ShapeKind;
    fill: string | null;
    stroke: string | null;
    stroke_width: number;
};

export type ShapeElementInput = {
    shape: ShapeKind;
    fill?: string | null;
    stroke?: string | null;
    stroke_width: number;
};

export type ShapeKind = "RECTANGLE" | "ELLIPSE" | "LINE";

export type SheetBatch = {
    batch_id: string;
    dir: string;
    files: BrandExport[];
};

export type SheetBatchOpened = {
    batch_id: string;
    kit_revision: number;
    dir: string;
    files: BrandExport[];
    kit: BrandKit;
};

export type SheetBeginArgs = {
    project_id?: string | null;
};

export type SheetFileBeginArgs = {
    batch_id: string;
    kind: BrandExportKind;
    file_name: string;
};

export type SheetFinishArgs = {
    batch_id: string;
};

export type ShowFileArgs = {
    path: string;
};

export type ShownDatum = {
    finding_id: string;
    times: TimeRange[];
    open: TimeRange[];
    is_known: boolean;
};

export type ShownInPiece = {
    data: ShownDatum[];
    unsearched: string[];
};

export type SignArgs = {
    piece_id: string;
    decision: ReviewDecision;
    note?: string;
    reviewer_name: string;
    review_id?: string | null;
};

export type Slide = {
    id: string;
    name: string;
    background: string | null;
    elements: SlideElement[];
    notes: string;
    hidden: boolean;
};

export type SlideElement = {
    id: string;
    frame: NormRect;
    content: ElementContent;
    locked: boolean;
};

export type SlideElementInput = {
    id: string;
    frame: NormRect;
    content: ElementContentInput;
    locked: boolean;
};

export type SlideFormat = {
    id: string;
    label: string;
    kind: DeckKind;
    width: number;
    height: number;
    safe: Insets;
    safe_note: string;
};

export type SlideInput = {
    id: string;
    name: string;
    background?: string | null;
    elements: SlideElementInput[];
    notes: string;
    hidden: boolean;
};

export type SlideOptions = {
    show_logo: boolean;
    show_page_number: boolean;
    footer: FooterMode;
};

export type SlidePresets = {
    formats: SlideFormat[];
    themes: DeckTheme[];
    max_slides: number;
    max_elements_per_slide: number;
    max_chunk_bytes: number;
};

export type SourceMeta = {
    declared_title: string | null;
    resolved_title: string | null;
    validation_note: string | null;
    has_fulltext: boolean;
    fulltext_origin: string | null;
    fulltext_license: string | null;
    fulltext_added_at: string | null;
};

export type SourceNotice = "RETRACTED" | "EXPRESSION_OF_CONCERN" | "CORRECTED" | "PREPRINT" | "HAS_PUBLISHED_VERSION" | "WITHDRAWN";

export type SourceProvider = "PUBMED" | "CROSSREF" | "OPENALEX" | "ORCID" | "MANUAL";

export type SourceRecord = {
    id: string;
    provider: SourceProvider;
    confirmed_by: SourceProvider[];
    title: string;
    authors: Author[];
    journal: string | null;
    year: number | null;
    volume: string | null;
    issue: string | null;
    pages: string | null;
    doi: string | null;
    pmid: string | null;
    pmcid: string | null;
    openalex_id: string | null;
    canonical_url: string;
    abstract_text: string | null;
    publication_types: string[];
    evidence_type: EvidenceType;
    text_availability: TextAvailability;
    license: string | null;
    notices: SourceNotice[];
    validation_status: SourceValidationStatus;
    validation_level: ValidationLevel;
    retrieved_at: string;
    last_checked_at: string;
    version: number;
    language: string | null;
    funders: string[];
};

export type SourceRecordInput = {
    id: string;
    provider: SourceProvider;
    confirmed_by: SourceProvider[];
    title: string;
    authors: AuthorInput[];
    journal?: string | null;
    year?: number | null;
    volume?: string | null;
    issue?: string | null;
    pages?: string | null;
    doi?: string | null;
    pmid?: string | null;
    pmcid?: string | null;
    openalex_id?: string | null;
    canonical_url: string;
    abstract_text?: string | null;
    publication_types: string[];
    evidence_type: EvidenceType;
    text_availability: TextAvailability;
    license?: string | null;
    notices: SourceNotice[];
    validation_status: SourceValidationStatus;
    validation_level: ValidationLevel;
    retrieved_at: string;
    last_checked_at: string;
    version: number;
    language?: string | null;
    funders: string[];
};

export type SourceSearchArgs = {
    query: string;
    providers?: string[] | null;
    max_results?: number | null;
};

export type SourceSearchCandidate = {
    record: SourceRecord;
    import_identifier: string | null;
    saved_source_id: string | null;
};

export type SourceSearchResult = {
    candidates: SourceSearchCandidate[];
    provider_issues: ProviderIssue[];
};

export type SourceSummariesArgs = {
    ids?: string[] | null;
};

export type SourceSummary = {
    id: string;
    provider: SourceProvider;
    confirmed_by: SourceProvider[];
    title: string;
    authors: AuthorName[];
    journal: string | null;
    year: number | null;
    doi: string | null;
    pmid: string | null;
    text_availability: TextAvailability;
    notices: SourceNotice[];
    validation_status: SourceValidationStatus;
};

export type SourceValidationStatus = "PENDING" | "VALIDATED" | "NOT_FOUND" | "MISMATCH" | "UNREACHABLE";

export type SourceVersionRef = {
    source_id: string;
    version: number;
};

export type SpanLocation = "TITLE" | "ABSTRACT" | "FULL_TEXT";

export type SpecialtiesArgs = {
    query?: string | null;
};

export type Specialty = {
    slug: string;
    label: string;
    search_terms: string[];
};

export type StatusArgs = {
    session_id?: string | null;
};

export type StorageEntry = {
    id: string;
    label: string;
    path: string;
    size_bytes: number;
    files: number;
    clearable: boolean;
};

export type StorageReport = {
    data_dir: string;
    entries: StorageEntry[];
    free_bytes: number;
    encryption_note: string;
};

export type StoreListArgs = {
    key?: string | null;
    value?: string | null;
    limit?: number | null;
};

export type StrategyAiAcceptArgs = {
    strategy_id: string;
    query: string;
};

export type StrategyAiAvailability = {
    available: boolean;
    note: string;
};

export type StrategyAiPrepareArgs = {
    strategy_id: string;
};

export type StrategyAiProposal = {
    strategy_id: string;
    query: string;
    rationale: string;
};

export type StrategyCheckArgs = {
    id: string;
    query?: string | null;
    recency_days?: number | null;
};

export type StrategyCheckResult = {
    outcome: ProviderOutcome;
    total: number | null;
    sent: string;
    translation: string | null;
    warnings: string[];
    message: string | null;
    checked_at: string;
};

export type StrategyOrigin = "RULES" | "USER_EDITED" | "AI_PROPOSED";

export type StrategyPurpose = "ARTICLES" | "GUIDELINES";

export type StrategyUpdateArgs = {
    id: string;
    query?: string | null;
    enabled?: boolean | null;
    recency_days?: number | null;
};

export type StrategyView = {
    strategy: SearchStrategy;
    provider_label: string;
    resolved_query: string;
    matches_rules: boolean;
    next_attempt_at: string | null;
    last_error: string | null;
    last_success_at: string | null;
    last_total: number | null;
    last_translation: string | null;
    warnings: string[];
};

export type StyleFinding = {
    rule: string;
    label: string;
    explanation: string;
    suggestion: string;
    matches: StyleMatch[];
    weight: number;
};

export type StyleMatch = {
    char_start: number;
    char_end: number;
    excerpt: string;
};

export type StyleScore = {
    score: number;
    level: string;
    findings: StyleFinding[];
    disclaimer: string;
};

export type SubjectArgs = {
    subject_type: string;
    subject_id: string;
    format?: string | null;
};

export type SubtitleEmphasisItem = {
    words: string[];
};

export type SubtitleEmphasisParams = {
    words: string[];
};

export type SubtitleItem = {
    text: string;
    heard?: Word[] | null;
    needs_manual_review?: boolean | null;
};

export type SubtitleItemInput = {
    text: string;
    heard?: WordInput[] | null;
    needs_manual_review?: boolean | null;
};

export type SubtitleLook = "OUTLINE" | "BRAND_BOX" | "DARK_BOX";

export type SubtitleOptions = {
    look: SubtitleLook;
    font: FontRole;
    size_rel: number;
    position: VerticalPosition;
    uppercase: boolean;
    max_chars_per_line: number;
    max_lines: number;
};

export type SubtitleRoomArgs = {
    aspect: AspectPreset;
    width: number;
    height: number;
};

export type SubtitleStyle = {
    font: string;
    size_rel: number;
    color: string;
    outline_color: string;
    background_color: string | null;
    max_chars_per_line: number;
    max_lines: number;
    position: VerticalPosition;
    uppercase: boolean;
};

export type SubtitleStyleInput = {
    font: string;
    size_rel: number;
    color: string;
    outline_color: string;
    background_color?: string | null;
    max_chars_per_line: number;
    max_lines: number;
    position: VerticalPosition;
    uppercase: boolean;
};

export type TableElement = {
    header: boolean;
    rows: string[][];
    caption: string;
    style: TextStyle;
};

export type TableElementInput = {
    header: boolean;
    rows: string[][];
    caption: string;
    style: TextStyleInput;
};

export type TagCount = {
    tag: string;
    count: number;
};

export type TaskAssignArgs = {
    task: AiTask;
    provider_id?: string | null;
};

export type TaskRoute = {
    task: AiTask;
    provider_id: string | null;
    provider_label: string | null;
    model: string | null;
    ready: boolean;
};

export type TechnicalTermCount = {
    term: string;
    count: number;
};

export type TemplateBlock = {
    kind: ScriptBlockKind;
    guidance: string;
};

export type TemplateSaveArgs = {
    deck_id: string;
    name: string;
    description?: string;
};

export type TemplateScene = {
    title: string;
    blocks: TemplateBlock[];
};

export type TextAlign = "LEFT" | "CENTER" | "RIGHT";

export type TextAnalysis = {
    readability: ReadabilityMetrics;
    style: StyleScore;
    audience_profile: AudienceProfile | null;
    audience_notes: string[];
    memory_applied: boolean;
    has_forbidden: boolean;
};

export type TextAvailability = "METADATA_ONLY" | "ABSTRACT" | "FULL_TEXT";

export type TextChanges = {
    sentences?: string[];
    removed?: TimeRange[];
};

export type TextElement = {
    text: string;
    style: TextStyle;
};

export type TextElementInput = {
    text: string;
    style: TextStyleInput;
};

export type TextLocation = {
    char_start: number;
    char_end: number;
};

export type TextScanReport = {
    findings: PrivacyFinding[];
    critical_pending: number;
    redacted_text: string;
    disclaimer: string;
};

export type TextStyle = {
    size: number;
    bold: boolean;
    align: TextAlign;
    color: string | null;
    shrink: boolean;
};

export type TextStyleInput = {
    size: number;
    bold: boolean;
    align: TextAlign;
    color?: string | null;
    shrink: boolean;
};

export type ThumbsRef = {
    track_id: string;
    dir: string;
    interval_ms: number;
    count: number;
};

export type TimeRange = {
    start_ns: number;
    end_ns: number;
};

export type TimecodedTranscript = {
    schema_version: number;
    id: string;
    session_id: string;
    language: string;
    engine: string;
    model: string | null;
    segments: TranscriptSegment[];
    created_at: string;
    updated_at: string;
    lost?: LostCorrection[] | null;
};

export type TimecodedTranscriptInput = {
    schema_version: number;
    id: string;
    session_id: string;
    language: string;
    engine: string;
    model?: string | null;
    segments: TranscriptSegmentInput[];
    created_at: string;
    updated_at: string;
    lost?: LostCorrection[] | null;
};

export type TitleElement = {
    text: string;
    style: TextStyle;
};

export type TitleElementInput = {
    text: string;
    style: TextStyleInput;
};

export type TitleItem = {
    text: string;
    subtitle: string | null;
    style: string;
};

export type TitleItemInput = {
    text: string;
    subtitle?: string | null;
    style: string;
};

export type TokenArg = {
    token: string;
};

export type Track = {
    id: string;
    session_id: string;
    kind: TrackKind;
    backend: CaptureBackend;
    device_id: string;
    device_label: string;
    dir: string;
    codec: string;
    container: string;
    width: number | null;
    height: number | null;
    fps: number | null;
    sample_rate: number | null;
    channels: number | null;
    offset_ns: number;
    clock_source: string;
    health: TrackHealth;
    segments: Segment[];
    frames_captured: number;
    frames_dropped: number;
    synthetic: boolean;
    film?: FilmForm | null;
};

export type TrackHealth = "OK" | "DEGRADED" | "STALLED" | "LOST" | "STOPPED";

export type TrackKind = "CAMERA" | "SCREEN" | "MICROPHONE" | "SYSTEM_AUDIO" | "CLICKS";

export type TrackProxy = {
    track_id: string;
    kind: TrackKind;
    path: string;
    width: number;
    height: number;
};

export type TrackRequest = {
    kind: TrackKind;
    device_id: string;
    video_mode?: VideoModeInput | null;
    region?: ScreenRegion | null;
    capture_cursor?: boolean;
};

export type TrackStatus = {
    track_id: string;
    kind: TrackKind;
    health: TrackHealth;
    segments: number;
};

export type TranscribeArgs = {
    session_id: string;
    language?: string | null;
    model_id?: string | null;
    mode?: TranscriptionMode | null;
    only_good_takes?: boolean | null;
};

export type TranscriptLocation = {
    range: TimeRange;
};

export type TranscriptRestoreArgs = {
    session_id: string;
    version: number;
};

export type TranscriptSegment = {
    id: string;
    start_ns: number;
    end_ns: number;
    text: string;
    words: Word[];
    edited: boolean;
    speaker: string | null;
    heard?: Word[] | null;
    settled?: TimeRange[] | null;
};

export type TranscriptSegmentInput = {
    id: string;
    start_ns: number;
    end_ns: number;
    text: string;
    words: WordInput[];
    edited?: boolean;
    speaker?: string | null;
    heard?: WordInput[] | null;
    settled?: TimeRange[] | null;
};

export type TranscriptionMode = "cloud" | "local";

export type TranscriptionModeSetArgs = {
    mode: TranscriptionMode;
};

export type TranscriptionModeStatus = {
    mode: TranscriptionMode;
    cloud: Capability;
    local: Capability;
    local_ready: boolean;
    cloud_host: string;
};

export type TranscriptionReport = {
    transcript_id: string;
    engine: string;
    segments: number;
    word_timing: WordTiming;
    note: string | null;
    cloud: CloudRunStats | null;
};

export type TransitionItem = {
    style: TransitionStyle;
    duration_ms: number;
};

export type TransitionParams = {
    style: TransitionStyle;
    duration_ms: number;
};

export type TransitionStyle = "FADE" | "CROSSFADE" | "DIP_TO_BLACK";

export type TrashedPiece = {
    id: string;
    title: string;
    kind: PieceKind;
    project_name: string;
    deleted_at: string;
};

export type TrashedProject = {
    id: string;
    name: string;
    root_dir: string;
    deleted_at: string;
    root_present: boolean;
    incomplete_recordings: number;
    recordings_elsewhere: string[];
    contents: ProjectContents;
    used_elsewhere: UsedElsewhere;
};

export type TrashedText = {
    title: string;
    is_publication: boolean;
};

export type TreeArgs = {
    include_archived?: boolean;
};

export type Typography = {
    heading: FontChoice;
    body: FontChoice;
};

export type UnitRole = "BODY" | "ITEM" | "SLIDE" | "SUBJECT" | "PREHEADER" | "SECTION";

export type UnnamedSource = {
    id: string;
    reference: string;
};

export type UnreadExport = {
    file: string;
    job: Job | null;
};

export type UnsearchedPicture = {
    path: string;
    reason: UnsearchedReason;
};

export type UnsearchedReason = "NO_READER" | "RECORDING" | "MISSING" | "FAILED" | "PARTLY";

export type UntrustedSection = {
    label: string;
    content: string;
};

export type UploadChunkArgs = {
    upload_id: string;
    index: number;
    data_b64: string;
};

export type UploadCommitArgs = {
    upload_id: string;
    sha256: string;
};

export type UploadIdArg = {
    upload_id: string;
};

export type UploadTicket = {
    upload_id: string;
    max_chunk_bytes: number;
};

export type UsedElsewhere = {
    scripts: number;
    decks: number;
    films: string[];
};

export type ValidationLevel = "NONE" | "EXISTENCE_METADATA" | "TITLE_ABSTRACT" | "FULL_TEXT" | "HUMAN_EDITORIAL";

export type VariantAxis = "AUDIENCE" | "PLATFORM";

export type VariantCheck = {
    warnings: VariantWarning[];
    preserved: boolean;
};

export type VariantCheckArgs = {
    original: string;
    variant: string;
};

export type VariantReasonArgs = {
    piece_id: string;
    reason: string;
};

export type VariantWarning = {
    rule: string;
    message: string;
    items: string[];
    blocking: boolean;
    sentences: ComparedSentences[];
};

export type VersionArg = {
    version: number;
};

export type VerticalPosition = "TOP" | "MIDDLE" | "BOTTOM";

export type VideoFrameImage = {
    path: string;
    width: number;
    height: number;
    aspect: AspectPreset;
};

export type VideoFrameLayout = {
    aspect: AspectPreset;
    width: number;
    height: number;
    safe_side: number;
    safe_top: number;
    safe_bottom: number;
    subtitle: VideoTextStyle;
    lower_third: VideoTextStyle;
    subtitle_lines: string[];
    lower_third_title: string;
    lower_third_subtitle: string;
    script: string;
};

export type VideoMode = {
    width: number;
    height: number;
    fps: number;
    pixel_format: string | null;
};

export type VideoModeInput = {
    width: number;
    height: number;
    fps: number;
    pixel_format?: string | null;
};

export type VideoPalette = {
    from_brand: boolean;
    accent: string;
    card_background: string;
    card_text: string;
    chapter_text: string;
    emphasis: string;
    subtitle_text: string;
    subtitle_background: string | null;
    lower_third_text: string;
    lower_third_bar: string;
};

export type VideoTextStyle = {
    font: string;
    size: number;
    color: string;
    outline_color: string;
    outline_opacity: number;
    boxed: boolean;
    outline: number;
    bold: boolean;
    alignment: number;
    margin_side: number;
    margin_v: number;
};

export type VisualIdentity = {
    logo_asset_id: string | null;
    primary_color: string;
    secondary_color: string;
    text_color: string;
    background_color: string;
    heading_font: string;
    body_font: string;
    safe_margin_pct: number;
    subtitle_style: SubtitleStyle;
    lower_third_style: LowerThirdStyle;
    asset_licenses: AssetLicense[];
};

export type VisualIdentityInput = {
    logo_asset_id?: string | null;
    primary_color: string;
    secondary_color: string;
    text_color: string;
    background_color: string;
    heading_font: string;
    body_font: string;
    safe_margin_pct: number;
    subtitle_style: SubtitleStyleInput;
    lower_third_style: LowerThirdStyle;
    asset_licenses: AssetLicenseInput[];
};

export type Vocabulary = {
    terms: string[];
    replacements: Replacement[];
};

export type WatchAddArgs = {
    kind: WatchKind;
    target: string;
    source_id?: string | null;
    line_id?: string | null;
};

export type WatchKind = "DOI" | "PMID" | "PUBMED_QUERY";

export type WatchToggleArgs = {
    id: string;
    enabled: boolean;
};

export type WaveformRef = {
    track_id: string;
    path: string;
    bucket_ms: number;
};

export type WholeText = {
    lines: LeavingLine[];
    unnamed_sources: UnnamedSource[];
    gone: string[];
};

export type Word = {
    text: string;
    start_ns: number;
    end_ns: number;
    confidence: number | null;
};

export type WordInput = {
    text: string;
    start_ns: number;
    end_ns: number;
    confidence?: number | null;
};

export type WordTiming = "engine" | "estimated";

export type WorkflowStatus = "PROPOSAL" | "RESEARCHING" | "SCRIPT" | "READY_TO_RECORD" | "RECORDED" | "EDITING" | "REVIEW" | "APPROVED" | "EXPORTED" | "ARCHIVED";

export type ZoomEmphasisParams = {
    scale: number;
};

export type ZoomItem = {
    scale: Keyframe[];
    center_x: Keyframe[];
    center_y: Keyframe[];
    auto: boolean;
    needs_manual_review: boolean;
};

export type ZoomItemInput = {
    scale: Keyframe[];
    center_x: Keyframe[];
    center_y: Keyframe[];
    auto: boolean;
    needs_manual_review?: boolean;
};

export type AppEvent =
    | { type: "JOB_UPDATED"; payload: Job }
    | { type: "ENTITY_CHANGED"; payload: EntityChanged }
    | { type: "CONNECTIVITY_CHANGED"; payload: ConnectivityChanged }
    | { type: "NOTICE"; payload: Notice }
    | { type: "RECORDING_STATE_CHANGED"; payload: RecordingStateChanged }
    | { type: "CAPTURE_METERS"; payload: CaptureMeters }
    | { type: "CAPTURE_INCIDENT"; payload: IncidentRecorded }
    | { type: "PROMPTER_PROGRESS"; payload: PrompterProgress }
    | { type: "REVIEW_INVALIDATED"; payload: ReviewInvalidated }
    | { type: "GUARDIAN_ALERT_RAISED"; payload: GuardianAlertRaised };

export type Methods = {
    "ai.authorize": { args: AuthorizeArgs; result: ConsentDecision };
    "ai.consent_revoke": { args: ConsentIdArg; result: null };
    "ai.consents": { args: ConsentsArgs; result: ConsentDecision[] };
    "ai.key_delete": { args: ProviderIdArg; result: ProviderEntry };
    "ai.key_set": { args: KeySetArgs; result: ProviderEntry };
    "ai.pending_cancel": { args: TokenArg; result: null };
    "ai.pending_override": { args: TokenArg; result: PendingAiRequest };
    "ai.pending_redact": { args: TokenArg; result: PendingAiRequest };
    "ai.pending_refresh": { args: TokenArg; result: PendingAiRequest };
    "ai.provider_defaults": { args: KindArg; result: ProviderDefaults };
    "ai.provider_delete": { args: ProviderIdArg; result: null };
    "ai.provider_save": { args: ProviderSaveArgs; result: ProviderEntry };
    "ai.providers": { args: Record<string, never>; result: ProviderEntry[] };
    "ai.task_assign": { args: TaskAssignArgs; result: TaskRoute[] };
    "ai.task_routing": { args: Record<string, never>; result: TaskRoute[] };
    "ai.test_prepare": { args: ProviderIdArg; result: PendingAiRequest };
    "ai.test_run": { args: TokenArg; result: ProviderTestResult };
    "analysis.candidate_add": { args: CandidateAddArgs; result: ClipCandidate };
    "analysis.candidate_update": { args: CandidateUpdateArgs; result: ClipCandidate };
    "analysis.candidates": { args: SessionArg; result: ClipCandidate[] };
    "analysis.candidates_merge": { args: CandidatesMergeArgs; result: ClipCandidate };
    "analysis.clips_ai_prepare": { args: SessionArg; result: ClipsAiPrepareResult };
    "analysis.clips_ai_run": { args: TokenArg; result: ClipCandidate[] };
    "analysis.clips_ai_store": { args: IdArg; result: ClipCandidate[] };
    "analysis.corrections_forget": { args: CorrectionsSeenArgs; result: TimecodedTranscript };
    "analysis.cut_add": { args: CutAddArgs; result: CutSuggestion };
    "analysis.cut_delete": { args: IdArg; result: null };
    "analysis.cut_update": { args: CutUpdateArgs; result: CutSuggestion };
    "analysis.cuts": { args: SessionArg; result: CutSuggestion[] };
    "analysis.cuts_accept": { args: CutsAcceptArgs; result: CutSuggestion[] };
    "analysis.detect_cuts_start": { args: SessionArg; result: Job };
    "analysis.import_talk": { args: ImportTalkArgs; result: RecordingSession };
    "analysis.model_delete": { args: IdArg; result: boolean };
    "analysis.model_download": { args: ModelDownloadArgs; result: Job };
    "analysis.model_set_default": { args: IdArg; result: null };
    "analysis.model_verify": { args: IdArg; result: boolean };
    "analysis.models": { args: Record<string, never>; result: ModelRow[] };
    "analysis.prompter_start": { args: PrompterStartArgs; result: PrompterStatus };
    "analysis.prompter_stop": { args: SessionArg; result: boolean };
    "analysis.propose_clips_start": { args: SessionArg; result: Job };
    "analysis.safety_check": { args: SafetyCheckArgs; result: ClipEvaluation };
    "analysis.sentences": { args: SessionArg; result: TranscriptSegment[] };
    "analysis.sentences_correct": { args: SentencesCorrectArgs; result: TimecodedTranscript };
    "analysis.status": { args: Record<string, never>; result: AnalysisStatus };
    "analysis.transcribe_start": { args: TranscribeArgs; result: Job };
    "analysis.transcript": { args: SessionArg; result: TimecodedTranscript | null };
    "analysis.transcript_restore": { args: TranscriptRestoreArgs; result: TimecodedTranscript };
    "analysis.transcript_save": { args: TimecodedTranscriptInput; result: TimecodedTranscript };
    "analysis.transcription_mode": { args: Record<string, never>; result: TranscriptionModeStatus };
    "analysis.transcription_mode_set": { args: TranscriptionModeSetArgs; result: TranscriptionModeStatus };
    "analysis.vocabulary": { args: Record<string, never>; result: Vocabulary };
    "analysis.vocabulary_set": { args: Vocabulary; result: Vocabulary };
    "app.bootstrap": { args: Record<string, never>; result: Bootstrap };
    "app.platform": { args: Record<string, never>; result: PlatformReport };
    "audit.list": { args: AuditListArgs; result: AuditEvent[] };
    "brand.derive": { args: KitArg; result: KitDerivation };
    "brand.font_begin": { args: ImportBeginArgs; result: UploadTicket };
    "brand.font_commit": { args: UploadCommitArgs; result: ImportedFont };
    "brand.font_delete": { args: IdArg; result: boolean };
    "brand.get": { args: Record<string, never>; result: BrandState };
    "brand.history": { args: Record<string, never>; result: HistoryEntry[] };
    "brand.logo_begin": { args: ImportBeginArgs; result: UploadTicket };
    "brand.logo_commit": { args: UploadCommitArgs; result: LogoAsset };
    "brand.proposals": { args: SeedArg; result: PaletteProposal[] };
    "brand.restore": { args: VersionArg; result: BrandState };
    "brand.save": { args: SaveArgs; result: BrandState };
    "brand.sheet_begin": { args: SheetBeginArgs; result: SheetBatchOpened };
    "brand.sheet_file_begin": { args: SheetFileBeginArgs; result: UploadTicket };
    "brand.sheet_file_commit": { args: UploadCommitArgs; result: BrandExport };
    "brand.sheet_finish": { args: SheetFinishArgs; result: SheetBatch };
    "brand.sheet_latest": { args: Record<string, never>; result: SheetBatch | null };
    "brand.undo": { args: Record<string, never>; result: BrandState };
    "brand.upload_abort": { args: UploadIdArg; result: boolean };
    "brand.upload_chunk": { args: UploadChunkArgs; result: number };
    "brand.video_frame": { args: FrameArgs; result: VideoFrameImage };
    "capture.cancel": { args: SessionArg; result: null };
    "capture.choose_again": { args: DeviceArg; result: null };
    "capture.devices": { args: DevicesArgs; result: CaptureDevice[] };
    "capture.marker": { args: MarkerArgs; result: SessionMarker };
    "capture.notes_get": { args: SessionArg; result: SessionNotes };
    "capture.notes_set": { args: NotesSetArgs; result: SessionNotes };
    "capture.pause": { args: SessionArg; result: RecordingSession };
    "capture.preflight": { args: PreflightArgs; result: PreflightReport };
    "capture.recover": { args: SessionArg; result: RecoveryReport };
    "capture.recoverable": { args: Record<string, never>; result: RecoverableSession[] };
    "capture.resume": { args: SessionArg; result: RecordingSession };
    "capture.start": { args: SessionArg; result: RecordingSession };
    "capture.status": { args: StatusArgs; result: CaptureStatus };
    "capture.stop": { args: SessionArg; result: RecordingSession };
    "dev.ai_prepare": { args: AiRequest; result: PendingAiRequest };
    "dev.ai_run": { args: TokenArg; result: AiResponse };
    "dev.pause": { args: PauseArgs; result: Job };
    "dialog.copy_text": { args: CopyTextArgs; result: boolean };
    "dialog.pick_directory": { args: Record<string, never>; result: string | null };
    "dialog.pick_file": { args: PickFileArgs; result: string | null };
    "dialog.show_file": { args: ShowFileArgs; result: null };
    "editorial.adapt": { args: ScriptAdaptArgs; result: PlatformAdaptation };
    "editorial.ai_prepare": { args: EditorialAiPrepareArgs; result: PendingAiRequest };
    "editorial.ai_run": { args: TokenArg; result: EditorialAiResult };
    "editorial.ai_status": { args: Record<string, never>; result: EditorialAiAvailability };
    "editorial.analyze_text": { args: EditorialAnalyzeArgs; result: TextAnalysis };
    "editorial.audiences": { args: Record<string, never>; result: AudienceProfile[] };
    "editorial.comment_add": { args: ScriptCommentAddArgs; result: ScriptComment };
    "editorial.comment_delete": { args: IdArg; result: null };
    "editorial.comment_reply": { args: EditorialCommentReplyArgs; result: CommentReply };
    "editorial.comment_resolve": { args: ScriptCommentResolveArgs; result: null };
    "editorial.comments": { args: IdArg; result: ScriptComment[] };
    "editorial.conflict_delete": { args: IdArg; result: boolean };
    "editorial.conflict_save": { args: ConflictDisclosureInput; result: ConflictDisclosure };
    "editorial.conflicts_match": { args: ConflictsMatchArgs; result: ConflictsMatchResult };
    "editorial.export_save": { args: ScriptExportSaveArgs; result: string };
    "editorial.hard_questions": { args: IdArg; result: PreparedQuestions };
    "editorial.hook_score": { args: EditorialHookScoreArgs; result: HookScore };
    "editorial.hooks_generate": { args: EditorialHooksArgs; result: HookScore[] };
    "editorial.import_document": { args: ImportDocumentArgs; result: ImportDocumentResult };
    "editorial.line_delete": { args: IdArg; result: LineDeleteResult };
    "editorial.line_save": { args: EditorialLineInput; result: EditorialLine };
    "editorial.logo": { args: Record<string, never>; result: LogoRef | null };
    "editorial.logo_import": { args: LogoImportArgs; result: LogoRef };
    "editorial.lost_support": { args: IdArg; result: LostSupport[] };
    "editorial.memory_delete": { args: IdArg; result: null };
    "editorial.memory_feedback": { args: EditorialMemoryFeedbackArgs; result: EditorialMemoryItem | null };
    "editorial.memory_reset": { args: EditorialMemoryResetArgs; result: number };
    "editorial.memory_save": { args: EditorialMemoryInput; result: EditorialMemoryItem };
    "editorial.memory_set_enabled": { args: EnabledArg; result: boolean };
    "editorial.memory_state": { args: Record<string, never>; result: EditorialMemoryState };
    "editorial.piece_write": { args: IdArg; result: ContentPiece };
    "editorial.platform_specs": { args: Record<string, never>; result: PlatformTextSpec[] };
    "editorial.platform_specs_reset": { args: Record<string, never>; result: PlatformTextSpec[] };
    "editorial.platform_specs_save": { args: PlatformTextSpecsSaveArgs; result: PlatformTextSpec[] };
    "editorial.profile_apply_orcid": { args: ApplyOrcidArgs; result: OrcidApplyResult };
    "editorial.profile_get": { args: Record<string, never>; result: BrandProfile };
    "editorial.profile_save": { args: ProfileSaveArgs; result: BrandProfile };
    "editorial.publication_ai_prepare": { args: PublicationAiPrepareArgs; result: PendingAiRequest };
    "editorial.publication_ai_run": { args: TokenArg; result: PublicationAiResult };
    "editorial.publication_ai_status": { args: Record<string, never>; result: PublicationAiStatus };
    "editorial.publication_check": { args: PublicationIdArg; result: PublicationCheck };
    "editorial.publication_cite_again": { args: PublicationSourceArgs; result: boolean };
    "editorial.publication_create": { args: PublicationCreateArgs; result: Publication };
    "editorial.publication_delete": { args: PublicationIdArg; result: boolean };
    "editorial.publication_export": { args: PublicationExportArgs; result: PublicationExport };
    "editorial.publication_export_save": { args: PublicationExportSaveArgs; result: PublicationExportSaved };
    "editorial.publication_family": { args: PublicationIdArg; result: PublicationFamilyMember[] };
    "editorial.publication_gate": { args: PublicationIdArg; result: PublicationGate };
    "editorial.publication_get": { args: PublicationIdArg; result: Publication };
    "editorial.publication_kinds": { args: Record<string, never>; result: PublicationKindInfo[] };
    "editorial.publication_restore": { args: PublicationRestoreArgs; result: Publication };
    "editorial.publication_save": { args: PublicationSaveArgs; result: Publication };
    "editorial.publication_script_accept": { args: PublicationIdArg; result: ScriptChanges };
    "editorial.publication_script_changes": { args: PublicationIdArg; result: ScriptChanges };
    "editorial.publication_set_deck": { args: PublicationDeckArgs; result: Publication };
    "editorial.publication_set_kind": { args: PublicationKindArgs; result: Publication };
    "editorial.publication_set_status": { args: PublicationStatusArgs; result: Publication };
    "editorial.publication_snapshot": { args: PublicationSnapshotArgs; result: Publication };
    "editorial.publication_unarchive": { args: PublicationIdArg; result: Publication };
    "editorial.publication_variant_create": { args: PublicationVariantArgs; result: Publication };
    "editorial.publication_variant_explain": { args: VariantReasonArgs; result: Publication };
    "editorial.publications": { args: Record<string, never>; result: PublicationListItem[] };
    "editorial.publications_behind": { args: Record<string, never>; result: string[] };
    "editorial.publications_find": { args: PublicationSearchArgs; result: string[] };
    "editorial.reuse_transcript": { args: ReuseTranscriptArgs; result: ReuseResult };
    "editorial.script_create": { args: ScriptCreateArgs; result: Script };
    "editorial.script_delete": { args: IdArg; result: boolean };
    "editorial.script_diff": { args: ScriptDiffArgs; result: ScriptDiff };
    "editorial.script_duplicate": { args: ScriptDuplicateArgs; result: Script };
    "editorial.script_export": { args: ScriptExportArgs; result: ScriptExportText };
    "editorial.script_provenance": { args: IdArg; result: ScriptProvenanceRow[] };
    "editorial.script_restore": { args: ScriptVersionArgs; result: Script };
    "editorial.script_save": { args: ScriptSaveArgs; result: Script };
    "editorial.script_set_status": { args: ScriptStatusArgs; result: Script };
    "editorial.script_snapshot": { args: ScriptSnapshotArgs; result: Script };
    "editorial.script_variant_check": { args: IdArg; result: VariantCheck };
    "editorial.script_version_get": { args: ScriptVersionArgs; result: Script };
    "editorial.templates": { args: Record<string, never>; result: ScriptTemplate[] };
    "editorial.variant_check": { args: VariantCheckArgs; result: VariantCheck };
    "egress.set_offline": { args: OfflineArgs; result: boolean };
    "egress.status": { args: Record<string, never>; result: EgressStatus };
    "evidence.ai_links_prepare": { args: AiLinksPrepareArgs; result: PendingAiRequest };
    "evidence.ai_links_run": { args: TokenArg; result: AiLinkProposal[] };
    "evidence.ai_status": { args: Record<string, never>; result: EvidenceAiStatus };
    "evidence.alert_ack": { args: AlertAckArgs; result: GuardianAlert };
    "evidence.claim_confirm": { args: ClaimConfirmArgs; result: Claim };
    "evidence.claim_create": { args: ClaimCreateArgs; result: Claim };
    "evidence.claim_delete": { args: IdArg; result: boolean };
    "evidence.claim_finding_resolve": { args: ClaimFindingResolveArgs; result: Claim };
    "evidence.claim_link": { args: ClaimLinkArgs; result: Claim };
    "evidence.claim_places": { args: IdArg; result: ClaimPlace[] };
    "evidence.claim_unlink": { args: ClaimUnlinkArgs; result: Claim };
    "evidence.claim_update": { args: ClaimUpdateArgs; result: Claim };
    "evidence.claims_delete": { args: ClaimsDeleteArgs; result: number };
    "evidence.claims_extract": { args: ClaimScopeArgs; result: Claim[] };
    "evidence.claims_known": { args: KnownClaimsArgs; result: KnownClaim[] };
    "evidence.claims_known_confirm": { args: KnownClaimsConfirmArgs; result: Claim[] };
    "evidence.claims_list": { args: ClaimScopeArgs; result: Claim[] };
    "evidence.claims_to_find": { args: ClaimScopeArgs; result: ClaimsToFind };
    "evidence.companion_references": { args: PieceArg; result: CompanionReferences };
    "evidence.dev_endpoints": { args: DevEndpointsArgs; result: boolean };
    "evidence.dev_seed_demo": { args: Record<string, never>; result: DemoSeed };
    "evidence.dossier_export": { args: DossierExportArgs; result: DossierExportResult };
    "evidence.excluded_sentences": { args: ClaimScopeArgs; result: string[] };
    "evidence.export_clearance": { args: PieceArg; result: ExportClearance };
    "evidence.finding_places": { args: PieceArg; result: FindingPlace[] };
    "evidence.guardian_check": { args: GuardianCheckArgs; result: Job };
    "evidence.guardian_overview": { args: GuardianOverviewArgs; result: GuardianOverview };
    "evidence.guardian_reviewed": { args: ReviewedAlertsArgs; result: GuardianAlert[] };
    "evidence.guardian_settings_set": { args: GuardianSettings; result: GuardianSettings };
    "evidence.guardian_standing": { args: Record<string, never>; result: GuardianStanding };
    "evidence.guardian_watches": { args: GuardianWatchesArgs; result: GuardianWatch[] };
    "evidence.is_unheard": { args: PieceArg; result: boolean };
    "evidence.orcid_fetch": { args: OrcidArg; result: OrcidImport };
    "evidence.piece_decks": { args: PieceArg; result: PieceDeckRow[] };
    "evidence.piece_finding_resolve": { args: PieceFindingResolveArgs; result: PieceReview };
    "evidence.provider_key_set": { args: ProviderKeyArgs; result: boolean };
    "evidence.references_export": { args: ReferencesExportArgs; result: ReferencesExportResult };
    "evidence.revalidate_all": { args: Record<string, never>; result: Job };
    "evidence.review_piece": { args: PieceArg; result: PieceReview };
    "evidence.sentence_include": { args: SentenceArgs; result: Claim[] };
    "evidence.sign": { args: SignArgs; result: ReviewEvent };
    "evidence.source_add_declared": { args: ManualSourceArgs; result: DeclaredSourceOutcome };
    "evidence.source_delete": { args: IdArg; result: boolean };
    "evidence.source_fulltext_clear": { args: IdArg; result: SourceRecord };
    "evidence.source_fulltext_set": { args: FulltextSetArgs; result: SourceRecord };
    "evidence.source_meta": { args: IdArg; result: SourceMeta };
    "evidence.source_resolve": { args: IdentifierArg; result: SourceRecord };
    "evidence.source_revalidate": { args: IdArg; result: RevalidationOutcome };
    "evidence.source_search": { args: SourceSearchArgs; result: SourceSearchResult };
    "evidence.sources_name": { args: NameSourcesArgs; result: WholeText };
    "evidence.watch_add": { args: WatchAddArgs; result: GuardianWatch };
    "evidence.watch_delete": { args: IdArg; result: boolean };
    "evidence.watch_toggle": { args: WatchToggleArgs; result: GuardianWatch };
    "evidence.whole_text": { args: PieceArg; result: WholeText };
    "identity.get": { args: Record<string, never>; result: Identity };
    "identity.update": { args: IdentityUpdateArgs; result: Identity };
    "jobs.cancel": { args: IdArg; result: Job };
    "jobs.get": { args: IdArg; result: Job };
    "jobs.list": { args: JobsListArgs; result: Job[] };
    "jobs.retry": { args: IdArg; result: Job };
    "library.area_lookup": { args: AreaLookupArgs; result: AreaLookupResult };
    "library.backup_create": { args: BackupCreateArgs; result: Job };
    "library.backup_restore": { args: BackupRestoreArgs; result: BackupRestoreResult };
    "library.backup_verify": { args: BackupDirArg; result: BackupVerifyResult };
    "library.backups": { args: Record<string, never>; result: BackupSummary[] };
    "library.batch": { args: BatchArgs; result: BatchResult };
    "library.calendar": { args: CalendarArgs; result: CalendarEntry[] };
    "library.cleanup_preview": { args: OptionalProjectArg; result: CleanupPreview };
    "library.cleanup_run": { args: CleanupArgs; result: CleanupResult };
    "library.copy_around": { args: BackupDirArg; result: string | null };
    "library.dependencies": { args: EntityRef; result: DependencyReport };
    "library.dev_areas_reset": { args: Record<string, never>; result: boolean };
    "library.feeds_set_auto": { args: EnabledArg; result: FeedsStatus };
    "library.feeds_status": { args: Record<string, never>; result: FeedsStatus };
    "library.focus_area_delete": { args: IdArg; result: boolean };
    "library.focus_area_save": { args: FocusAreaSaveArgs; result: AreaView };
    "library.focus_areas": { args: Record<string, never>; result: AreasState };
    "library.health_days": { args: Record<string, never>; result: HealthDay[] };
    "library.home": { args: HomeArgs; result: HomeView };
    "library.idea": { args: IdArg; result: IdeaView };
    "library.idea_convert": { args: IdeaConvertArgs; result: IdeaConversion };
    "library.idea_create": { args: IdeaCreateArgs; result: IdeaView };
    "library.idea_decide": { args: IdeaDecideArgs; result: IdeaView };
    "library.idea_update": { args: IdeaUpdateArgs; result: IdeaView };
    "library.ideas": { args: IdeasArgs; result: IdeaSummary[] };
    "library.ideas_refresh": { args: IdeasRefreshArgs; result: Job };
    "library.is_of_other_library": { args: FolderArg; result: boolean };
    "library.kanban": { args: KanbanArgs; result: KanbanColumn[] };
    "library.novelties": { args: NoveltiesArgs; result: NoveltiesView };
    "library.novelties_refresh": { args: NoveltiesRefreshArgs; result: Job };
    "library.novelties_seen": { args: NoveltiesSeenArgs; result: boolean };
    "library.novelties_set_auto": { args: EnabledArg; result: NoveltiesView };
    "library.novelties_summary": { args: Record<string, never>; result: NoveltiesSummary };
    "library.novelty_sightings": { args: NoveltySightingsArgs; result: NoveltySighting[] };
    "library.novelty_to_idea": { args: NoveltyIdeaArgs; result: NoveltyIdeaResult };
    "library.occupation_set": { args: OccupationArgs; result: AreasState };
    "library.onboarding_complete": { args: OnboardingCompleteArgs; result: AreasState };
    "library.onetake_accept": { args: OneTakeAcceptArgs; result: OneTakeAcceptance };
    "library.onetake_discard": { args: IdArg; result: boolean };
    "library.onetake_plan": { args: SessionArg; result: DerivedPlan };
    "library.onetake_proposals": { args: SessionArg; result: DerivedProposal[] };
    "library.piece_create": { args: PieceCreateArgs; result: ContentPiece };
    "library.piece_delete": { args: IdArg; result: boolean };
    "library.piece_duplicate": { args: IdArg; result: ContentPiece };
    "library.piece_purge": { args: IdArg; result: boolean };
    "library.piece_undelete": { args: IdArg; result: ContentPiece };
    "library.piece_update": { args: PieceUpdateArgs; result: ContentPiece };
    "library.platform_limits": { args: Record<string, never>; result: PlatformLimits };
    "library.platform_limits_set": { args: PlatformLimits; result: PlatformLimits };
    "library.project_delete": { args: ProjectDeleteArgs; result: ProjectDeleteResult };
    "library.project_detail": { args: IdArg; result: ProjectDetail };
    "library.project_fetch": { args: ProjectFetchArgs; result: Job };
    "library.project_purge": { args: ProjectPurgeArgs; result: PurgeResult };
    "library.project_relocate": { args: ProjectRelocateArgs; result: Project };
    "library.project_undelete": { args: IdArg; result: Project };
    "library.quick_script": { args: QuickScriptArgs; result: Script };
    "library.ranking_reset": { args: RankingArgs; result: RankingState };
    "library.ranking_restore": { args: RankingArgs; result: RankingState };
    "library.ranking_set_enabled": { args: EnabledArg; result: RankingState };
    "library.ranking_state": { args: RankingArgs; result: RankingState };
    "library.reconcile": { args: OptionalProjectArg; result: ReconcileResult };
    "library.script_duplicate": { args: IdArg; result: Script };
    "library.search": { args: LibrarySearchArgs; result: LibrarySearchHit[] };
    "library.series_create": { args: SeriesCreateArgs; result: Series };
    "library.series_delete": { args: IdArg; result: boolean };
    "library.series_list": { args: SeriesListArgs; result: Series[] };
    "library.series_update": { args: SeriesUpdateArgs; result: Series };
    "library.specialties": { args: SpecialtiesArgs; result: Specialty[] };
    "library.strategy_ai_accept": { args: StrategyAiAcceptArgs; result: StrategyView };
    "library.strategy_ai_availability": { args: Record<string, never>; result: StrategyAiAvailability };
    "library.strategy_ai_prepare": { args: StrategyAiPrepareArgs; result: PendingAiRequest };
    "library.strategy_ai_run": { args: TokenArg; result: StrategyAiProposal };
    "library.strategy_check": { args: StrategyCheckArgs; result: StrategyCheckResult };
    "library.strategy_reset": { args: IdArg; result: StrategyView };
    "library.strategy_update": { args: StrategyUpdateArgs; result: StrategyView };
    "library.tags": { args: Record<string, never>; result: TagCount[] };
    "library.trash": { args: Record<string, never>; result: TrashedProject[] };
    "library.trashed_pieces": { args: Record<string, never>; result: TrashedPiece[] };
    "library.trashed_texts": { args: Record<string, never>; result: TrashedText[] };
    "library.tree": { args: TreeArgs; result: LibraryTree };
    "media.assistant_apply": { args: AssistantApplyArgs; result: AssistantApplyResult };
    "media.assistant_cancel": { args: TokenArg; result: AssistantCancelResult };
    "media.assistant_offline": { args: EdlIdArg; result: AssistantRunResult };
    "media.assistant_prepare": { args: EdlIdArg; result: AssistantPrepareResult };
    "media.assistant_run": { args: TokenArg; result: AssistantRunResult };
    "media.assistant_screen_map": { args: EdlIdArg; result: ScreenMap };
    "media.build_derivatives": { args: SessionArg; result: Job };
    "media.capabilities": { args: Record<string, never>; result: Capability[] };
    "media.clean_proxies": { args: SessionArg; result: FreedSpace };
    "media.clicks": { args: SessionArg; result: ClickEvent[] };
    "media.companion_text": { args: PieceArg; result: string | null };
    "media.derivatives": { args: SessionArg; result: Derivatives | null };
    "media.dev_fixture_session": { args: DevFixtureArgs; result: RecordingSession };
    "media.edl_add_card": { args: IdArg; result: EditDecisionList };
    "media.edl_add_citation": { args: CitationArgs; result: EditDecisionList };
    "media.edl_auto_zoom": { args: EdlIdArg; result: EditDecisionList };
    "media.edl_catch_up": { args: CatchUpArgs; result: EditDecisionList };
    "media.edl_create": { args: EdlCreateArgs; result: EdlCreated };
    "media.edl_for_piece": { args: PieceArg; result: EditDecisionList | null };
    "media.edl_get": { args: EdlIdArg; result: EditDecisionList };
    "media.edl_keep": { args: EdlKeepArgs; result: null };
    "media.edl_restore": { args: EdlRestoreArgs; result: EditDecisionList };
    "media.edl_save": { args: EdlSaveArgs; result: EditDecisionList };
    "media.edl_subtitles": { args: EdlIdArg; result: EditDecisionList };
    "media.export": { args: ExportRequest; result: Job };
    "media.export_batch": { args: BatchRequest; result: ExportBatchResult };
    "media.export_clearance": { args: PieceArg; result: ExportClearance };
    "media.ingest": { args: SessionArg; result: Job };
    "media.pieces_behind": { args: PiecesBehindArgs; result: PieceBehind[] };
    "media.pipeline_cancel": { args: SessionArg; result: PipelineStatus };
    "media.pipeline_start": { args: SessionArg; result: Job };
    "media.pipeline_status": { args: SessionArg; result: PipelineStatus };
    "media.preview_palette": { args: Record<string, never>; result: VideoPalette };
    "media.preview_render": { args: PreviewArgs; result: Job };
    "media.preview_texts": { args: PreviewTextsArgs; result: string };
    "media.session_overview": { args: SessionArg; result: SessionOverview };
    "media.session_picture": { args: SessionArg; result: string | null };
    "media.session_rename": { args: SessionRenameArgs; result: RecordingSession };
    "media.subtitle_room": { args: SubtitleRoomArgs; result: number };
    "paths.authorize_dir": { args: DirArg; result: string };
    "privacy.cache_clear": { args: Record<string, never>; result: CacheClearResult };
    "privacy.diagnostics": { args: Record<string, never>; result: DiagnosticsReport };
    "privacy.diagnostics_save": { args: Record<string, never>; result: string };
    "privacy.export_review": { args: PieceArg; result: ExportPrivacyReview };
    "privacy.finding_resolve": { args: FindingResolveArgs; result: PrivacyFinding };
    "privacy.findings": { args: FindingsArgs; result: PrivacyFinding[] };
    "privacy.findings_resolve": { args: FindingsResolveArgs; result: PrivacyFinding[] };
    "privacy.frame_track": { args: IdArg; result: FrameTrackPoint[] };
    "privacy.mask_proposals": { args: SubjectArgs; result: MaskProposal[] };
    "privacy.question_allow": { args: IdArg; result: null };
    "privacy.scan_export_start": { args: ScanExportArgs; result: Job };
    "privacy.scan_frames_start": { args: ScanFramesArgs; result: Job };
    "privacy.scan_text": { args: ScanTextArgs; result: TextScanReport };
    "privacy.shown_data": { args: PieceArg; result: ShownInPiece };
    "privacy.storage_report": { args: Record<string, never>; result: StorageReport };
    "projects.create": { args: NewProject; result: Project };
    "projects.default": { args: Record<string, never>; result: Project };
    "projects.get": { args: IdArg; result: Project };
    "projects.list": { args: ProjectListArgs; result: Project[] };
    "projects.update": { args: ProjectUpdateArgs; result: Project };
    "search.query": { args: SearchArgs; result: SearchHit[] };
    "settings.get": { args: KeyArg; result: unknown };
    "settings.set": { args: SettingSetArgs; result: null };
    "slides.deck_archive": { args: DeckArchiveArgs; result: boolean };
    "slides.deck_create": { args: DeckCreateArgs; result: Deck };
    "slides.deck_delete": { args: IdArg; result: boolean };
    "slides.deck_duplicate": { args: IdArg; result: Deck };
    "slides.deck_get": { args: IdArg; result: Deck };
    "slides.deck_history": { args: IdArg; result: HistoryEntry[] };
    "slides.deck_link_piece": { args: DeckLinkArgs; result: Deck };
    "slides.deck_restore": { args: DeckRestoreArgs; result: Deck };
    "slides.deck_save": { args: DeckSaveArgs; result: Deck };
    "slides.deck_search": { args: IdArg; result: DeckSearch };
    "slides.decks": { args: DeckListArgs; result: DeckSummary[] };
    "slides.export_begin": { args: ExportBeginArgs; result: ExportBatch };
    "slides.export_clearance": { args: IdArg; result: DeckClearance };
    "slides.export_file_begin": { args: ExportFileBeginArgs; result: UploadTicket };
    "slides.export_file_commit": { args: UploadCommitArgs; result: DeckExportFile };
    "slides.export_finish": { args: ExportFinishArgs; result: ExportFinishResult };
    "slides.exports": { args: IdArg; result: DeckExportFile[] };
    "slides.finding_places": { args: IdArg; result: FindingPlace[] };
    "slides.image_begin": { args: ImageUploadBeginArgs; result: UploadTicket };
    "slides.image_commit": { args: UploadCommitArgs; result: DeckImage };
    "slides.images": { args: ProjectIdArg; result: DeckImage[] };
    "slides.presets": { args: Record<string, never>; result: SlidePresets };
    "slides.template_delete": { args: IdArg; result: boolean };
    "slides.template_save": { args: TemplateSaveArgs; result: DeckTemplateSummary };
    "slides.templates": { args: Record<string, never>; result: DeckTemplateSummary[] };
    "slides.upload_abort": { args: UploadIdArg; result: boolean };
    "slides.upload_chunk": { args: UploadChunkArgs; result: number };
    "store.asset": { args: IdArg; result: Asset };
    "store.assets": { args: StoreListArgs; result: Asset[] };
    "store.brand_profile": { args: Record<string, never>; result: BrandProfile | null };
    "store.claim": { args: IdArg; result: Claim };
    "store.claims": { args: StoreListArgs; result: Claim[] };
    "store.clip_candidate": { args: IdArg; result: ClipCandidate };
    "store.clip_candidates": { args: StoreListArgs; result: ClipCandidate[] };
    "store.conflict": { args: IdArg; result: ConflictDisclosure };
    "store.conflicts": { args: StoreListArgs; result: ConflictDisclosure[] };
    "store.edl": { args: IdArg; result: EditDecisionList };
    "store.edls": { args: StoreListArgs; result: EditDecisionList[] };
    "store.evidence_span": { args: IdArg; result: EvidenceSpan };
    "store.evidence_spans": { args: StoreListArgs; result: EvidenceSpan[] };
    "store.export": { args: IdArg; result: ExportJob };
    "store.exports": { args: StoreListArgs; result: ExportJob[] };
    "store.history": { args: HistoryArgs; result: HistoryEntry[] };
    "store.idea": { args: IdArg; result: Idea };
    "store.ideas": { args: StoreListArgs; result: Idea[] };
    "store.line": { args: IdArg; result: EditorialLine };
    "store.lines": { args: StoreListArgs; result: EditorialLine[] };
    "store.piece": { args: IdArg; result: ContentPiece };
    "store.pieces": { args: StoreListArgs; result: ContentPiece[] };
    "store.privacy_finding": { args: IdArg; result: PrivacyFinding };
    "store.privacy_findings": { args: StoreListArgs; result: PrivacyFinding[] };
    "store.review_event": { args: IdArg; result: ReviewEvent };
    "store.review_events": { args: StoreListArgs; result: ReviewEvent[] };
    "store.script": { args: IdArg; result: Script };
    "store.script_summaries": { args: StoreListArgs; result: ScriptSummary[] };
    "store.script_summary": { args: IdArg; result: ScriptSummary };
    "store.scripts": { args: StoreListArgs; result: Script[] };
    "store.search_strategies": { args: StoreListArgs; result: SearchStrategy[] };
    "store.search_strategy": { args: IdArg; result: SearchStrategy };
    "store.session": { args: IdArg; result: RecordingSession };
    "store.session_summaries": { args: StoreListArgs; result: SessionSummary[] };
    "store.sessions": { args: StoreListArgs; result: RecordingSession[] };
    "store.source": { args: IdArg; result: SourceRecord };
    "store.source_summaries": { args: SourceSummariesArgs; result: SourceSummary[] };
    "store.sources": { args: StoreListArgs; result: SourceRecord[] };
    "store.transcript": { args: IdArg; result: TimecodedTranscript };
    "store.transcripts": { args: StoreListArgs; result: TimecodedTranscript[] };
};

// What the jobs of each kind leave behind.
export type JobResults = {
    "analysis.detect_cuts": CutReport;
    "analysis.model_download": DownloadedModel;
    "analysis.propose_clips": ClipReport;
    "analysis.transcribe": TranscriptionReport;
    "dev.pause": null;
    "evidence.guardian_check": GuardianCheckSummary;
    "evidence.revalidate_all": RevalidationSummary;
    "library.backup": BackupSummary;
    "library.ideas_refresh": IdeasRefreshResult;
    "library.novelties_refresh": NoveltiesOutcome;
    "library.project_fetch": ProjectFetchResult;
    "media.derivatives": Derivatives;
    "media.export": ExportResult;
    "media.ingest": IngestReport;
    "media.pipeline": PipelineStatus;
    "media.preview": RenderedPreview;
    "privacy.scan_export": ExportScanSummary;
    "privacy.scan_frames": ExportScanSummary;
};
