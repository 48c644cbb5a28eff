// Made by scripts/generate-schema.ts from protoapi.proto. Do not edit.
import { inKeyOrder, Reader, Writer, type ObjectForm } from './wire.ts';

export const ProtoEnumConflictType = {
  CONFLICTTYPE_CONFLICTTYPE_REBASE: 0,
  CONFLICTTYPE_CONFLICTTYPE_SYNC: 1,
} as const;

export const ProtoEnumConflictTypeFlags = {
  CONFLICTTYPEFLAGS_CONFLICTTYPE_REBASE: 0,
  CONFLICTTYPEFLAGS_CONFLICTTYPE_SYNC: 1,
} as const;

export const ProtoEnumErrorCodeAuthFlags = {
  ERRORCODEAUTHFLAGS_ERRORCODEAUTH_SESSIONEXPIRED: 0,
  ERRORCODEAUTHFLAGS_ERRORCODEAUTH_INVALIDORUNSETXQPASS: 1,
  ERRORCODEAUTHFLAGS_ERRORCODEAUTH_USERDOESNOTEXIST: 2,
  ERRORCODEAUTHFLAGS_ERRORCODEAUTH_INVALIDPASSWORD: 3,
  ERRORCODEAUTHFLAGS_ERRORCODEAUTH_PASSWORDNOTSET: 4,
  ERRORCODEAUTHFLAGS_ERRORCODEAUTH_PASSWORDEXPIRED: 5,
  ERRORCODEAUTHFLAGS_ERRORCODEAUTH_PASSWORDTOOSHORT: 6,
  ERRORCODEAUTHFLAGS_ERRORCODEAUTH_PASSWORDNOTCOMPLEXENOUGH: 7,
  ERRORCODEAUTHFLAGS_ERRORCODEAUTH_INITIALPASSWORDSCANONLYBESETBYSUPERUSER: 8,
  ERRORCODEAUTHFLAGS_ERRORCODEAUTH_AUTHENTICATIONFAILED: 9,
} as const;

export const ProtoEnumErrorCodeChangelistsFlags = {
  ERRORCODECHANGELISTSFLAGS_ERRORCODECHANGELISTS_CHANGELISTUNKNOWN: 0,
  ERRORCODECHANGELISTSFLAGS_ERRORCODECHANGELISTS_WRONGCLIENT: 1,
  ERRORCODECHANGELISTSFLAGS_ERRORCODECHANGELISTS_HASOPENFILES: 2,
  ERRORCODECHANGELISTSFLAGS_ERRORCODECHANGELISTS_CHANGELISTEMPTY: 3,
  ERRORCODECHANGELISTSFLAGS_ERRORCODECHANGELISTS_INVALIDNUMBER: 4,
  ERRORCODECHANGELISTSFLAGS_ERRORCODECHANGELISTS_EMPTYCHANGELISTNUMBER: 5,
  ERRORCODECHANGELISTSFLAGS_ERRORCODECHANGELISTS_ALREADYSHELVED: 6,
} as const;

export const ProtoEnumErrorCodeClientsFlags = {
  ERRORCODECLIENTSFLAGS_ERRORCODECLIENTS_NOTFOUND: 0,
  ERRORCODECLIENTSFLAGS_ERRORCODECLIENTS_FILESOPENED: 1,
  ERRORCODECLIENTSFLAGS_ERRORCODECLIENTS_MAPTWISTEDFORDIRS: 2,
  ERRORCODECLIENTSFLAGS_ERRORCODECLIENTS_STATICVIEW: 3,
  ERRORCODECLIENTSFLAGS_ERRORCODECLIENTS_MUSTCREATECLIENT: 4,
} as const;

export const ProtoEnumErrorCodeConflictsFlags = {
  ERRORCODECONFLICTSFLAGS_ERRORCODECONFLICTS_NOTFOUND_LOCAL: 0,
  ERRORCODECONFLICTSFLAGS_ERRORCODECONFLICTS_HASUNRESOLVEDLOCALCONFLICTS: 1,
  ERRORCODECONFLICTSFLAGS_ERRORCODECONFLICTS_VERSIONDOESNOTHAVETORESOLVED: 2,
  ERRORCODECONFLICTSFLAGS_ERRORCODECONFLICTS_FILEPATHDOESNOTHAVETORESOLVED: 3,
  ERRORCODECONFLICTSFLAGS_ERRORCODECONFLICTS_CONFLICTTYPEDOESNOTEXIST: 4,
} as const;

export const ProtoEnumErrorCodeConnectionFlags = {
  ERRORCODECONNECTIONFLAGS_ERRORCODECONNECTION_COULDNOTCONNECT: 0,
  ERRORCODECONNECTIONFLAGS_ERRORCODECONNECTION_NORESPONSE: 1,
  ERRORCODECONNECTIONFLAGS_ERRORCODECONNECTION_CLIENTNOTINWORKSPACE: 2,
  ERRORCODECONNECTIONFLAGS_ERRORCODECONNECTION_NOCLIENTATWORKSPACE: 3,
  ERRORCODECONNECTIONFLAGS_ERRORCODECONNECTION_FIRSTTIMENEEDSTRUST: 4,
  ERRORCODECONNECTIONFLAGS_ERRORCODECONNECTION_TRUSTCHANGEDWARNING: 5,
  ERRORCODECONNECTIONFLAGS_ERRORCODECONNECTION_SERVERNOTUNICODEENABLED: 6,
  ERRORCODECONNECTIONFLAGS_ERRORCODECONNECTION_PARTNEREXITEDUNEXPECTEDLY: 7,
  ERRORCODECONNECTIONFLAGS_ERRORCODECONNECTION_CLIENTUNKNOWN: 8,
  ERRORCODECONNECTIONFLAGS_ERRORCODECONNECTION_NEEDSSSLPREFIX: 9,
  ERRORCODECONNECTIONFLAGS_ERRORCODECONNECTION_REQUIREXQCHARSET: 10,
} as const;

export const ProtoEnumErrorCodeDepotsFlags = {
  ERRORCODEDEPOTSFLAGS_ERRORCODEDEPOTS_NOTFOUND: 0,
  ERRORCODEDEPOTSFLAGS_ERRORCODEDEPOTS_INVALIDNAME: 1,
} as const;

export const ProtoEnumErrorCodeExchangesFlags = {
  ERRORCODEEXCHANGESFLAGS_ERRORCODEEXCHANGES_NOTFOUND: 0,
  ERRORCODEEXCHANGESFLAGS_ERRORCODEEXCHANGES_UNEXPECTEDNUMBEROFEXCHANGES: 1,
  ERRORCODEEXCHANGESFLAGS_ERRORCODEEXCHANGES_NOEXCHANGEONFIRSTVERSION: 2,
} as const;

export const ProtoEnumErrorCodeFilesFlags = {
  ERRORCODEFILESFLAGS_ERRORCODEFILES_UNKNOWN: 0,
  ERRORCODEFILESFLAGS_ERRORCODEFILES_NOSUCHFILE: 1,
  ERRORCODEFILESFLAGS_ERRORCODEFILES_NOTOPEN: 2,
  ERRORCODEFILESFLAGS_ERRORCODEFILES_OUTOFSYNC: 3,
  ERRORCODEFILESFLAGS_ERRORCODEFILES_HASEXCLUSIVELOCK: 4,
  ERRORCODEFILESFLAGS_ERRORCODEFILES_EXCLUSIVEFILEALREADYOPENED: 5,
  ERRORCODEFILESFLAGS_ERRORCODEFILES_FILENOTONCLIENT: 6,
  ERRORCODEFILESFLAGS_ERRORCODEFILES_CANNOTADDEXISTINGFILE: 7,
  ERRORCODEFILESFLAGS_ERRORCODEFILES_FILEALREADYOPEN: 8,
  ERRORCODEFILESFLAGS_ERRORCODEFILES_FILEOPENINDEFAULTCL: 9,
  ERRORCODEFILESFLAGS_ERRORCODEFILES_FILENOTOPEN: 10,
  ERRORCODEFILESFLAGS_ERRORCODEFILES_UNEXPECTEDFILEPATH: 11,
  ERRORCODEFILESFLAGS_ERRORCODEFILES_LOCKEDBYOTHER: 12,
  ERRORCODEFILESFLAGS_ERRORCODEFILES_NONUTF8PATHDATA: 13,
} as const;

export const ProtoEnumErrorCodeInternalFlags = {
  ERRORCODEINTERNALFLAGS_ERRORCODEINTERNAL_READFILE: 0,
  ERRORCODEINTERNALFLAGS_ERRORCODEINTERNAL_WRITEFILE: 1,
  ERRORCODEINTERNALFLAGS_ERRORCODEINTERNAL_OPENFILE: 2,
  ERRORCODEINTERNALFLAGS_ERRORCODEINTERNAL_REMOVEFILE: 3,
  ERRORCODEINTERNALFLAGS_ERRORCODEINTERNAL_UNEXPECTEDSTATE: 4,
} as const;

export const ProtoEnumErrorCodeInvocationFlags = {
  ERRORCODEINVOCATIONFLAGS_ERRORCODEINVOCATION_INVALIDARGS: 0,
  ERRORCODEINVOCATIONFLAGS_ERRORCODEINVOCATION_INVALIDFLAGS: 1,
  ERRORCODEINVOCATIONFLAGS_ERRORCODEINVOCATION_INVALIDSPEC: 2,
  ERRORCODEINVOCATIONFLAGS_ERRORCODEINVOCATION_INVALIDINPUT: 3,
  ERRORCODEINVOCATIONFLAGS_ERRORCODEINVOCATION_INVALIDWORKDIR: 4,
} as const;

export const ProtoEnumErrorCodeStreamsFlags = {
  ERRORCODESTREAMSFLAGS_ERRORCODESTREAMS_NOTFOUND: 0,
  ERRORCODESTREAMSFLAGS_ERRORCODESTREAMS_MUSTREFERTOCLIENTORDEPOT: 1,
  ERRORCODESTREAMSFLAGS_ERRORCODESTREAMS_AMBIGUOUSSTREAMRESOLUTION: 2,
  ERRORCODESTREAMSFLAGS_ERRORCODESTREAMS_MUSTBEGINWITHSLASH: 3,
  ERRORCODESTREAMSFLAGS_ERRORCODESTREAMS_INCORRECTFORMAT: 4,
  ERRORCODESTREAMSFLAGS_ERRORCODESTREAMS_NOPARENT: 5,
  ERRORCODESTREAMSFLAGS_ERRORCODESTREAMS_NEEDSCOPYNOTMERGE: 6,
  ERRORCODESTREAMSFLAGS_ERRORCODESTREAMS_NEEDSMERGENOTCOPY: 7,
  ERRORCODESTREAMSFLAGS_ERRORCODESTREAMS_OUTSTANDINGMERGECHANGES: 8,
  ERRORCODESTREAMSFLAGS_ERRORCODESTREAMS_NOTARGETFILESINVIEW: 9,
  ERRORCODESTREAMSFLAGS_ERRORCODESTREAMS_SPECHASPENDINGCHANGES: 10,
  ERRORCODESTREAMSFLAGS_ERRORCODESTREAMS_NOTCONFIGUREDFORDIRECTION: 11,
} as const;

export const ProtoEnumErrorCodeSubmitFlags = {
  ERRORCODESUBMITFLAGS_ERRORCODESUBMIT_VERSIONSUBMITTED: 0,
  ERRORCODESUBMITFLAGS_ERRORCODESUBMIT_FILESLOCKED: 1,
  ERRORCODESUBMITFLAGS_ERRORCODESUBMIT_MUSTRESOLVE: 2,
  ERRORCODESUBMITFLAGS_ERRORCODESUBMIT_MERGESPENDING: 3,
  ERRORCODESUBMITFLAGS_ERRORCODESUBMIT_NOFILESTOSUBMIT: 4,
  ERRORCODESUBMITFLAGS_ERRORCODESUBMIT_VERSIONRECONCILED: 5,
  ERRORCODESUBMITFLAGS_ERRORCODESUBMIT_HASSHELVEDFILES: 6,
  ERRORCODESUBMITFLAGS_ERRORCODESUBMIT_OPENFILESINSHELVEDCL: 7,
  ERRORCODESUBMITFLAGS_ERRORCODESUBMIT_NOSHELVEDFILES: 8,
  ERRORCODESUBMITFLAGS_ERRORCODESUBMIT_XQCODEREVIEWVALIDATIONFAILED: 9,
} as const;

export const ProtoEnumErrorCodeSyncFlags = {
  ERRORCODESYNCFLAGS_ERRORCODESYNC_FILEOPEN: 0,
  ERRORCODESYNCFLAGS_ERRORCODESYNC_MUSTRESOLVE: 1,
  ERRORCODESYNCFLAGS_ERRORCODESYNC_MUSTRESOLVELOCAL: 2,
  ERRORCODESYNCFLAGS_ERRORCODESYNC_UNSYNCEDCHANGES: 3,
} as const;

export const ProtoEnumErrorCodeVersionsFlags = {
  ERRORCODEVERSIONSFLAGS_ERRORCODEVERSIONS_NOTFOUND: 0,
  ERRORCODEVERSIONSFLAGS_ERRORCODEVERSIONS_UNCOMMITTEDCHANGES: 1,
  ERRORCODEVERSIONSFLAGS_ERRORCODEVERSIONS_NOVERSIONS: 2,
} as const;

export const ProtoEnumErrorCodeWorkspaceFlags = {
  ERRORCODEWORKSPACEFLAGS_ERRORCODEWORKSPACE_NOTFOUND: 0,
} as const;

export const ProtoEnumErrorCodeXQFlags = {
  ERRORCODEXQFLAGS_ERRORCODEXQ_UNHANDLEDERROR: 0,
  ERRORCODEXQFLAGS_ERRORCODEXQ_EMPTYRESPONSE: 1,
  ERRORCODEXQFLAGS_ERRORCODEXQ_NOTFOUND: 2,
  ERRORCODEXQFLAGS_ERRORCODEXQ_EMPTYSTRINGISNOTALLOWED: 3,
  ERRORCODEXQFLAGS_ERRORCODEXQ_INVALIDLABEL: 4,
  ERRORCODEXQFLAGS_ERRORCODEXQ_INVALIDVIEWMAP: 5,
  ERRORCODEXQFLAGS_ERRORCODEXQ_LICENSEEXPIRED: 6,
  ERRORCODEXQFLAGS_ERRORCODEXQ_INVALIDREVISION: 7,
  ERRORCODEXQFLAGS_ERRORCODEXQ_TOOMANYROWSSCANNED: 8,
  ERRORCODEXQFLAGS_ERRORCODEXQ_SERVICEUSERNOTALLOWED: 9,
} as const;

export const ProtoEnumExchangeType = {
  EXCHANGETYPE_EXCHANGETYPE_SUBMIT: 0,
  EXCHANGETYPE_EXCHANGETYPE_SYNC: 1,
  EXCHANGETYPE_EXCHANGETYPE_PENDING: 2,
  EXCHANGETYPE_EXCHANGETYPE_SHELVED: 3,
} as const;

export const ProtoEnumRestoreOperation = {
  RESTOREOPERATION_NONE: 0,
  RESTOREOPERATION_RESTORED: 1,
  RESTOREOPERATION_DELETED: 2,
} as const;

export const ProtoEnumStatusFilter = {
  STATUSFILTER_DEFAULT: 0,
  STATUSFILTER_DIRECTORIES: 1,
  STATUSFILTER_DIRECTORYONLY: 2,
} as const;

export const ProtoEnumStatusFlag = {
  STATUSFLAG_UNTOUCHED: 0,
  STATUSFLAG_WDIGNORED: 1,
  STATUSFLAG_WDEXCLUDED: 2,
  STATUSFLAG_WDRESTORED: 4,
  STATUSFLAG_WDADDED: 8,
  STATUSFLAG_WDDELETED: 16,
  STATUSFLAG_WDMODIFIEDTYPE: 32,
  STATUSFLAG_WDMODIFIEDSIZE: 64,
  STATUSFLAG_WDMODIFIEDMTIME: 128,
  STATUSFLAG_WDMODIFIEDHASH: 256,
  STATUSFLAG_WDMODIFIEDSYMLINK: 512,
  STATUSFLAG_WDMODIFIED: 992,
  STATUSFLAG_STAGEADDED: 1024,
  STATUSFLAG_STAGEDELETED: 2048,
  STATUSFLAG_STAGEMODIFIEDTYPE: 4096,
  STATUSFLAG_STAGEMODIFIEDSIZE: 8192,
  STATUSFLAG_STAGEMODIFIEDMTIME: 16384,
  STATUSFLAG_STAGEMODIFIEDHASH: 32768,
  STATUSFLAG_STAGEMODIFIEDSYMLINK: 65536,
  STATUSFLAG_STAGEMODIFIED: 126976,
  STATUSFLAG_REMOTEOUTDATED: 1048576,
} as const;

export class ProtoArchivedExperimentDelta {
  static readonly typeName = 'ProtoArchivedExperimentDelta';
  private changedbytes = 0;
  private changedfiles = 0;
  private deletedpaths: string[] | undefined = undefined;
  getChangedbytes(): number { return this.changedbytes; }
  setChangedbytes(v: number): void { this.changedbytes = v; }
  getChangedfiles(): number { return this.changedfiles; }
  setChangedfiles(v: number): void { this.changedfiles = v; }
  getDeletedpathsList(): string[] { return (this.deletedpaths ??= []); }
  setDeletedpathsList(v: string[]): void { this.deletedpaths = v; }
  addDeletedpaths(v: string): void { this.getDeletedpathsList().push(v); }
  clearDeletedpathsList(): void { this.deletedpaths = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoArchivedExperimentDelta { return ProtoArchivedExperimentDelta.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoArchivedExperimentDelta()): ProtoArchivedExperimentDelta {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 8: m.changedbytes = r.int64Number(); break;
        case 16: m.changedfiles = r.int64Number(); break;
        case 26: m.addDeletedpaths(r.string()); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.changedbytes) w.uint32(8).int64Number(this.changedbytes);
    if (this.changedfiles) w.uint32(16).int64Number(this.changedfiles);
    if (this.deletedpaths) for (const v of this.deletedpaths) w.uint32(26).string(v);
  }
  toObject(): ObjectForm {
    return {
      changedbytes: this.changedbytes,
      changedfiles: this.changedfiles,
      deletedpathsList: this.getDeletedpathsList().slice(),
    };
  }
}

export class ProtoArchivedExperimentManifest {
  static readonly typeName = 'ProtoArchivedExperimentManifest';
  private archivedat = '';
  private base = '';
  private delta: ProtoArchivedExperimentDelta | undefined = undefined;
  private experiment: ProtoExperiment | undefined = undefined;
  private folder = '';
  private hash = '';
  private parentid = '';
  private properties: ProtoExperimentProperties | undefined = undefined;
  private schemaversion = 0;
  private startdate = '';
  private versionhistory: ProtoArchivedVersionRecord[] | undefined = undefined;
  getArchivedat(): string { return this.archivedat; }
  setArchivedat(v: string): void { this.archivedat = v; }
  getBase(): string { return this.base; }
  setBase(v: string): void { this.base = v; }
  getDelta(): ProtoArchivedExperimentDelta | undefined { return this.delta; }
  setDelta(v: ProtoArchivedExperimentDelta | undefined): void { this.delta = v; }
  hasDelta(): boolean { return this.delta !== undefined; }
  clearDelta(): void { this.delta = undefined; }
  getExperiment(): ProtoExperiment | undefined { return this.experiment; }
  setExperiment(v: ProtoExperiment | undefined): void { this.experiment = v; }
  hasExperiment(): boolean { return this.experiment !== undefined; }
  clearExperiment(): void { this.experiment = undefined; }
  getFolder(): string { return this.folder; }
  setFolder(v: string): void { this.folder = v; }
  getHash(): string { return this.hash; }
  setHash(v: string): void { this.hash = v; }
  getParentid(): string { return this.parentid; }
  setParentid(v: string): void { this.parentid = v; }
  getProperties(): ProtoExperimentProperties | undefined { return this.properties; }
  setProperties(v: ProtoExperimentProperties | undefined): void { this.properties = v; }
  hasProperties(): boolean { return this.properties !== undefined; }
  clearProperties(): void { this.properties = undefined; }
  getSchemaversion(): number { return this.schemaversion; }
  setSchemaversion(v: number): void { this.schemaversion = v; }
  getStartdate(): string { return this.startdate; }
  setStartdate(v: string): void { this.startdate = v; }
  getVersionhistoryList(): ProtoArchivedVersionRecord[] { return (this.versionhistory ??= []); }
  setVersionhistoryList(v: ProtoArchivedVersionRecord[]): void { this.versionhistory = v; }
  addVersionhistory(v: ProtoArchivedVersionRecord): void { this.getVersionhistoryList().push(v); }
  clearVersionhistoryList(): void { this.versionhistory = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoArchivedExperimentManifest { return ProtoArchivedExperimentManifest.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoArchivedExperimentManifest()): ProtoArchivedExperimentManifest {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.archivedat = r.string(); break;
        case 18: m.base = r.string(); break;
        case 26: m.delta = r.record(ProtoArchivedExperimentDelta); break;
        case 34: m.experiment = r.record(ProtoExperiment); break;
        case 42: m.folder = r.string(); break;
        case 50: m.hash = r.string(); break;
        case 58: m.parentid = r.string(); break;
        case 66: m.properties = r.record(ProtoExperimentProperties); break;
        case 72: m.schemaversion = r.int64Number(); break;
        case 82: m.startdate = r.string(); break;
        case 90: m.addVersionhistory(r.record(ProtoArchivedVersionRecord)); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.archivedat) w.uint32(10).string(this.archivedat);
    if (this.base) w.uint32(18).string(this.base);
    if (this.delta) w.record(26, this.delta);
    if (this.experiment) w.record(34, this.experiment);
    if (this.folder) w.uint32(42).string(this.folder);
    if (this.hash) w.uint32(50).string(this.hash);
    if (this.parentid) w.uint32(58).string(this.parentid);
    if (this.properties) w.record(66, this.properties);
    if (this.schemaversion) w.uint32(72).int64Number(this.schemaversion);
    if (this.startdate) w.uint32(82).string(this.startdate);
    if (this.versionhistory) for (const v of this.versionhistory) w.record(90, v);
  }
  toObject(): ObjectForm {
    return {
      archivedat: this.archivedat,
      base: this.base,
      delta: this.delta?.toObject(),
      experiment: this.experiment?.toObject(),
      folder: this.folder,
      hash: this.hash,
      parentid: this.parentid,
      properties: this.properties?.toObject(),
      schemaversion: this.schemaversion,
      startdate: this.startdate,
      versionhistoryList: this.getVersionhistoryList().map((v) => v.toObject()),
    };
  }
}

export class ProtoArchivedVersionRecord {
  static readonly typeName = 'ProtoArchivedVersionRecord';
  private changedfiles: string[] | undefined = undefined;
  private date = '';
  private hash = '';
  private message = '';
  getChangedfilesList(): string[] { return (this.changedfiles ??= []); }
  setChangedfilesList(v: string[]): void { this.changedfiles = v; }
  addChangedfiles(v: string): void { this.getChangedfilesList().push(v); }
  clearChangedfilesList(): void { this.changedfiles = undefined; }
  getDate(): string { return this.date; }
  setDate(v: string): void { this.date = v; }
  getHash(): string { return this.hash; }
  setHash(v: string): void { this.hash = v; }
  getMessage(): string { return this.message; }
  setMessage(v: string): void { this.message = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoArchivedVersionRecord { return ProtoArchivedVersionRecord.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoArchivedVersionRecord()): ProtoArchivedVersionRecord {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.addChangedfiles(r.string()); break;
        case 18: m.date = r.string(); break;
        case 26: m.hash = r.string(); break;
        case 34: m.message = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.changedfiles) for (const v of this.changedfiles) w.uint32(10).string(v);
    if (this.date) w.uint32(18).string(this.date);
    if (this.hash) w.uint32(26).string(this.hash);
    if (this.message) w.uint32(34).string(this.message);
  }
  toObject(): ObjectForm {
    return {
      changedfilesList: this.getChangedfilesList().slice(),
      date: this.date,
      hash: this.hash,
      message: this.message,
    };
  }
}

export class ProtoBaseExchange {
  static readonly typeName = 'ProtoBaseExchange';
  private change: ProtoXQChangesResponse | undefined = undefined;
  private hash = '';
  getChange(): ProtoXQChangesResponse | undefined { return this.change; }
  setChange(v: ProtoXQChangesResponse | undefined): void { this.change = v; }
  hasChange(): boolean { return this.change !== undefined; }
  clearChange(): void { this.change = undefined; }
  getHash(): string { return this.hash; }
  setHash(v: string): void { this.hash = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoBaseExchange { return ProtoBaseExchange.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoBaseExchange()): ProtoBaseExchange {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.change = r.record(ProtoXQChangesResponse); break;
        case 18: m.hash = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.change) w.record(10, this.change);
    if (this.hash) w.uint32(18).string(this.hash);
  }
  toObject(): ObjectForm {
    return {
      change: this.change?.toObject(),
      hash: this.hash,
    };
  }
}

export class ProtoCmdArchiveExperiment {
  static readonly typeName = 'ProtoCmdArchiveExperiment';
  private manifests: ProtoArchivedExperimentManifest[] | undefined = undefined;
  private outputpath = '';
  private stalechildren: string[] | undefined = undefined;
  private waspreview = false;
  getManifestsList(): ProtoArchivedExperimentManifest[] { return (this.manifests ??= []); }
  setManifestsList(v: ProtoArchivedExperimentManifest[]): void { this.manifests = v; }
  addManifests(v: ProtoArchivedExperimentManifest): void { this.getManifestsList().push(v); }
  clearManifestsList(): void { this.manifests = undefined; }
  getOutputpath(): string { return this.outputpath; }
  setOutputpath(v: string): void { this.outputpath = v; }
  getStalechildrenList(): string[] { return (this.stalechildren ??= []); }
  setStalechildrenList(v: string[]): void { this.stalechildren = v; }
  addStalechildren(v: string): void { this.getStalechildrenList().push(v); }
  clearStalechildrenList(): void { this.stalechildren = undefined; }
  getWaspreview(): boolean { return this.waspreview; }
  setWaspreview(v: boolean): void { this.waspreview = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdArchiveExperiment { return ProtoCmdArchiveExperiment.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdArchiveExperiment()): ProtoCmdArchiveExperiment {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.addManifests(r.record(ProtoArchivedExperimentManifest)); break;
        case 18: m.outputpath = r.string(); break;
        case 26: m.addStalechildren(r.string()); break;
        case 32: m.waspreview = r.bool(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.manifests) for (const v of this.manifests) w.record(10, v);
    if (this.outputpath) w.uint32(18).string(this.outputpath);
    if (this.stalechildren) for (const v of this.stalechildren) w.uint32(26).string(v);
    if (this.waspreview) w.uint32(32).bool(this.waspreview);
  }
  toObject(): ObjectForm {
    return {
      manifestsList: this.getManifestsList().map((v) => v.toObject()),
      outputpath: this.outputpath,
      stalechildrenList: this.getStalechildrenList().slice(),
      waspreview: this.waspreview,
    };
  }
}

export class ProtoCmdCheckout {
  static readonly typeName = 'ProtoCmdCheckout';
  private openedforadd: ProtoXQFileResponse[] | undefined = undefined;
  private openedforedit: ProtoXQFileResponse[] | undefined = undefined;
  private skipped: ProtoSkippedFileResponse[] | undefined = undefined;
  getOpenedforaddList(): ProtoXQFileResponse[] { return (this.openedforadd ??= []); }
  setOpenedforaddList(v: ProtoXQFileResponse[]): void { this.openedforadd = v; }
  addOpenedforadd(v: ProtoXQFileResponse): void { this.getOpenedforaddList().push(v); }
  clearOpenedforaddList(): void { this.openedforadd = undefined; }
  getOpenedforeditList(): ProtoXQFileResponse[] { return (this.openedforedit ??= []); }
  setOpenedforeditList(v: ProtoXQFileResponse[]): void { this.openedforedit = v; }
  addOpenedforedit(v: ProtoXQFileResponse): void { this.getOpenedforeditList().push(v); }
  clearOpenedforeditList(): void { this.openedforedit = undefined; }
  getSkippedList(): ProtoSkippedFileResponse[] { return (this.skipped ??= []); }
  setSkippedList(v: ProtoSkippedFileResponse[]): void { this.skipped = v; }
  addSkipped(v: ProtoSkippedFileResponse): void { this.getSkippedList().push(v); }
  clearSkippedList(): void { this.skipped = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdCheckout { return ProtoCmdCheckout.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdCheckout()): ProtoCmdCheckout {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.addOpenedforadd(r.record(ProtoXQFileResponse)); break;
        case 18: m.addOpenedforedit(r.record(ProtoXQFileResponse)); break;
        case 26: m.addSkipped(r.record(ProtoSkippedFileResponse)); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.openedforadd) for (const v of this.openedforadd) w.record(10, v);
    if (this.openedforedit) for (const v of this.openedforedit) w.record(18, v);
    if (this.skipped) for (const v of this.skipped) w.record(26, v);
  }
  toObject(): ObjectForm {
    return {
      openedforaddList: this.getOpenedforaddList().map((v) => v.toObject()),
      openedforeditList: this.getOpenedforeditList().map((v) => v.toObject()),
      skippedList: this.getSkippedList().map((v) => v.toObject()),
    };
  }
}

export class ProtoCmdCopyExperiment {
  static readonly typeName = 'ProtoCmdCopyExperiment';
  private changelist = '';
  private openedforadd: ProtoXQFileResponse[] | undefined = undefined;
  private openedfordelete: ProtoXQFileResponse[] | undefined = undefined;
  private openedforedit: ProtoXQFileResponse[] | undefined = undefined;
  private skipped: ProtoSkippedFileResponse[] | undefined = undefined;
  getChangelist(): string { return this.changelist; }
  setChangelist(v: string): void { this.changelist = v; }
  getOpenedforaddList(): ProtoXQFileResponse[] { return (this.openedforadd ??= []); }
  setOpenedforaddList(v: ProtoXQFileResponse[]): void { this.openedforadd = v; }
  addOpenedforadd(v: ProtoXQFileResponse): void { this.getOpenedforaddList().push(v); }
  clearOpenedforaddList(): void { this.openedforadd = undefined; }
  getOpenedfordeleteList(): ProtoXQFileResponse[] { return (this.openedfordelete ??= []); }
  setOpenedfordeleteList(v: ProtoXQFileResponse[]): void { this.openedfordelete = v; }
  addOpenedfordelete(v: ProtoXQFileResponse): void { this.getOpenedfordeleteList().push(v); }
  clearOpenedfordeleteList(): void { this.openedfordelete = undefined; }
  getOpenedforeditList(): ProtoXQFileResponse[] { return (this.openedforedit ??= []); }
  setOpenedforeditList(v: ProtoXQFileResponse[]): void { this.openedforedit = v; }
  addOpenedforedit(v: ProtoXQFileResponse): void { this.getOpenedforeditList().push(v); }
  clearOpenedforeditList(): void { this.openedforedit = undefined; }
  getSkippedList(): ProtoSkippedFileResponse[] { return (this.skipped ??= []); }
  setSkippedList(v: ProtoSkippedFileResponse[]): void { this.skipped = v; }
  addSkipped(v: ProtoSkippedFileResponse): void { this.getSkippedList().push(v); }
  clearSkippedList(): void { this.skipped = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdCopyExperiment { return ProtoCmdCopyExperiment.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdCopyExperiment()): ProtoCmdCopyExperiment {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.changelist = r.string(); break;
        case 18: m.addOpenedforadd(r.record(ProtoXQFileResponse)); break;
        case 26: m.addOpenedfordelete(r.record(ProtoXQFileResponse)); break;
        case 34: m.addOpenedforedit(r.record(ProtoXQFileResponse)); break;
        case 42: m.addSkipped(r.record(ProtoSkippedFileResponse)); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.changelist) w.uint32(10).string(this.changelist);
    if (this.openedforadd) for (const v of this.openedforadd) w.record(18, v);
    if (this.openedfordelete) for (const v of this.openedfordelete) w.record(26, v);
    if (this.openedforedit) for (const v of this.openedforedit) w.record(34, v);
    if (this.skipped) for (const v of this.skipped) w.record(42, v);
  }
  toObject(): ObjectForm {
    return {
      changelist: this.changelist,
      openedforaddList: this.getOpenedforaddList().map((v) => v.toObject()),
      openedfordeleteList: this.getOpenedfordeleteList().map((v) => v.toObject()),
      openedforeditList: this.getOpenedforeditList().map((v) => v.toObject()),
      skippedList: this.getSkippedList().map((v) => v.toObject()),
    };
  }
}

export class ProtoCmdCopyStream {
  static readonly typeName = 'ProtoCmdCopyStream';
  private files: ProtoXQIntegrateResponse[] | undefined = undefined;
  private source = '';
  private stream = '';
  getFilesList(): ProtoXQIntegrateResponse[] { return (this.files ??= []); }
  setFilesList(v: ProtoXQIntegrateResponse[]): void { this.files = v; }
  addFiles(v: ProtoXQIntegrateResponse): void { this.getFilesList().push(v); }
  clearFilesList(): void { this.files = undefined; }
  getSource(): string { return this.source; }
  setSource(v: string): void { this.source = v; }
  getStream(): string { return this.stream; }
  setStream(v: string): void { this.stream = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdCopyStream { return ProtoCmdCopyStream.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdCopyStream()): ProtoCmdCopyStream {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.addFiles(r.record(ProtoXQIntegrateResponse)); break;
        case 18: m.source = r.string(); break;
        case 26: m.stream = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.files) for (const v of this.files) w.record(10, v);
    if (this.source) w.uint32(18).string(this.source);
    if (this.stream) w.uint32(26).string(this.stream);
  }
  toObject(): ObjectForm {
    return {
      filesList: this.getFilesList().map((v) => v.toObject()),
      source: this.source,
      stream: this.stream,
    };
  }
}

export class ProtoCmdCreateChangelist {
  static readonly typeName = 'ProtoCmdCreateChangelist';
  private changelist = '';
  getChangelist(): string { return this.changelist; }
  setChangelist(v: string): void { this.changelist = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdCreateChangelist { return ProtoCmdCreateChangelist.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdCreateChangelist()): ProtoCmdCreateChangelist {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.changelist = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.changelist) w.uint32(10).string(this.changelist);
  }
  toObject(): ObjectForm {
    return {
      changelist: this.changelist,
    };
  }
}

export class ProtoCmdCreateClient {
  static readonly typeName = 'ProtoCmdCreateClient';
  private config: ProtoCmdCreateXQConfig | undefined = undefined;
  private message = '';
  getConfig(): ProtoCmdCreateXQConfig | undefined { return this.config; }
  setConfig(v: ProtoCmdCreateXQConfig | undefined): void { this.config = v; }
  hasConfig(): boolean { return this.config !== undefined; }
  clearConfig(): void { this.config = undefined; }
  getMessage(): string { return this.message; }
  setMessage(v: string): void { this.message = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdCreateClient { return ProtoCmdCreateClient.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdCreateClient()): ProtoCmdCreateClient {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.config = r.record(ProtoCmdCreateXQConfig); break;
        case 18: m.message = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.config) w.record(10, this.config);
    if (this.message) w.uint32(18).string(this.message);
  }
  toObject(): ObjectForm {
    return {
      config: this.config?.toObject(),
      message: this.message,
    };
  }
}

export class ProtoCmdCreateCodeReview {
  static readonly typeName = 'ProtoCmdCreateCodeReview';
  private available = false;
  private codereviewurl = '';
  private error = '';
  private reviewid = 0;
  private statelabel = '';
  getAvailable(): boolean { return this.available; }
  setAvailable(v: boolean): void { this.available = v; }
  getCodereviewurl(): string { return this.codereviewurl; }
  setCodereviewurl(v: string): void { this.codereviewurl = v; }
  getError(): string { return this.error; }
  setError(v: string): void { this.error = v; }
  getReviewid(): number { return this.reviewid; }
  setReviewid(v: number): void { this.reviewid = v; }
  getStatelabel(): string { return this.statelabel; }
  setStatelabel(v: string): void { this.statelabel = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdCreateCodeReview { return ProtoCmdCreateCodeReview.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdCreateCodeReview()): ProtoCmdCreateCodeReview {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 8: m.available = r.bool(); break;
        case 18: m.codereviewurl = r.string(); break;
        case 26: m.error = r.string(); break;
        case 32: m.reviewid = r.uint64Number(); break;
        case 42: m.statelabel = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.available) w.uint32(8).bool(this.available);
    if (this.codereviewurl) w.uint32(18).string(this.codereviewurl);
    if (this.error) w.uint32(26).string(this.error);
    if (this.reviewid) w.uint32(32).uint64Number(this.reviewid);
    if (this.statelabel) w.uint32(42).string(this.statelabel);
  }
  toObject(): ObjectForm {
    return {
      available: this.available,
      codereviewurl: this.codereviewurl,
      error: this.error,
      reviewid: this.reviewid,
      statelabel: this.statelabel,
    };
  }
}

export class ProtoCmdCreateExperiment {
  static readonly typeName = 'ProtoCmdCreateExperiment';
  private head: ProtoHead | undefined = undefined;
  private id = '';
  getHead(): ProtoHead | undefined { return this.head; }
  setHead(v: ProtoHead | undefined): void { this.head = v; }
  hasHead(): boolean { return this.head !== undefined; }
  clearHead(): void { this.head = undefined; }
  getId(): string { return this.id; }
  setId(v: string): void { this.id = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdCreateExperiment { return ProtoCmdCreateExperiment.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdCreateExperiment()): ProtoCmdCreateExperiment {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.head = r.record(ProtoHead); break;
        case 18: m.id = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.head) w.record(10, this.head);
    if (this.id) w.uint32(18).string(this.id);
  }
  toObject(): ObjectForm {
    return {
      head: this.head?.toObject(),
      id: this.id,
    };
  }
}

export class ProtoCmdCreateLock {
  static readonly typeName = 'ProtoCmdCreateLock';
  private locks: ProtoXQLockResponse[] | undefined = undefined;
  private skipped: ProtoSkippedFileResponse[] | undefined = undefined;
  getLocksList(): ProtoXQLockResponse[] { return (this.locks ??= []); }
  setLocksList(v: ProtoXQLockResponse[]): void { this.locks = v; }
  addLocks(v: ProtoXQLockResponse): void { this.getLocksList().push(v); }
  clearLocksList(): void { this.locks = undefined; }
  getSkippedList(): ProtoSkippedFileResponse[] { return (this.skipped ??= []); }
  setSkippedList(v: ProtoSkippedFileResponse[]): void { this.skipped = v; }
  addSkipped(v: ProtoSkippedFileResponse): void { this.getSkippedList().push(v); }
  clearSkippedList(): void { this.skipped = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdCreateLock { return ProtoCmdCreateLock.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdCreateLock()): ProtoCmdCreateLock {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.addLocks(r.record(ProtoXQLockResponse)); break;
        case 18: m.addSkipped(r.record(ProtoSkippedFileResponse)); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.locks) for (const v of this.locks) w.record(10, v);
    if (this.skipped) for (const v of this.skipped) w.record(18, v);
  }
  toObject(): ObjectForm {
    return {
      locksList: this.getLocksList().map((v) => v.toObject()),
      skippedList: this.getSkippedList().map((v) => v.toObject()),
    };
  }
}

export class ProtoCmdCreateTrack {
  static readonly typeName = 'ProtoCmdCreateTrack';
  private newhead: ProtoHead | undefined = undefined;
  getNewhead(): ProtoHead | undefined { return this.newhead; }
  setNewhead(v: ProtoHead | undefined): void { this.newhead = v; }
  hasNewhead(): boolean { return this.newhead !== undefined; }
  clearNewhead(): void { this.newhead = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdCreateTrack { return ProtoCmdCreateTrack.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdCreateTrack()): ProtoCmdCreateTrack {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.newhead = r.record(ProtoHead); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.newhead) w.record(10, this.newhead);
  }
  toObject(): ObjectForm {
    return {
      newhead: this.newhead?.toObject(),
    };
  }
}

export class ProtoCmdCreateVersion {
  static readonly typeName = 'ProtoCmdCreateVersion';
  private version: ProtoVersion | undefined = undefined;
  getVersion(): ProtoVersion | undefined { return this.version; }
  setVersion(v: ProtoVersion | undefined): void { this.version = v; }
  hasVersion(): boolean { return this.version !== undefined; }
  clearVersion(): void { this.version = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdCreateVersion { return ProtoCmdCreateVersion.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdCreateVersion()): ProtoCmdCreateVersion {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.version = r.record(ProtoVersion); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.version) w.record(10, this.version);
  }
  toObject(): ObjectForm {
    return {
      version: this.version?.toObject(),
    };
  }
}

export class ProtoCmdCreateWorkspace {
  static readonly typeName = 'ProtoCmdCreateWorkspace';
  private commondir = '';
  private workdir = '';
  getCommondir(): string { return this.commondir; }
  setCommondir(v: string): void { this.commondir = v; }
  getWorkdir(): string { return this.workdir; }
  setWorkdir(v: string): void { this.workdir = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdCreateWorkspace { return ProtoCmdCreateWorkspace.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdCreateWorkspace()): ProtoCmdCreateWorkspace {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.commondir = r.string(); break;
        case 18: m.workdir = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.commondir) w.uint32(10).string(this.commondir);
    if (this.workdir) w.uint32(18).string(this.workdir);
  }
  toObject(): ObjectForm {
    return {
      commondir: this.commondir,
      workdir: this.workdir,
    };
  }
}

export class ProtoCmdCreateXQConfig {
  static readonly typeName = 'ProtoCmdCreateXQConfig';
  private configfilepath = '';
  private newconfig: ProtoOrvikConfig | undefined = undefined;
  private previousconfig: ProtoOrvikConfig | undefined = undefined;
  getConfigfilepath(): string { return this.configfilepath; }
  setConfigfilepath(v: string): void { this.configfilepath = v; }
  getNewconfig(): ProtoOrvikConfig | undefined { return this.newconfig; }
  setNewconfig(v: ProtoOrvikConfig | undefined): void { this.newconfig = v; }
  hasNewconfig(): boolean { return this.newconfig !== undefined; }
  clearNewconfig(): void { this.newconfig = undefined; }
  getPreviousconfig(): ProtoOrvikConfig | undefined { return this.previousconfig; }
  setPreviousconfig(v: ProtoOrvikConfig | undefined): void { this.previousconfig = v; }
  hasPreviousconfig(): boolean { return this.previousconfig !== undefined; }
  clearPreviousconfig(): void { this.previousconfig = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdCreateXQConfig { return ProtoCmdCreateXQConfig.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdCreateXQConfig()): ProtoCmdCreateXQConfig {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.configfilepath = r.string(); break;
        case 18: m.newconfig = r.record(ProtoOrvikConfig); break;
        case 26: m.previousconfig = r.record(ProtoOrvikConfig); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.configfilepath) w.uint32(10).string(this.configfilepath);
    if (this.newconfig) w.record(18, this.newconfig);
    if (this.previousconfig) w.record(26, this.previousconfig);
  }
  toObject(): ObjectForm {
    return {
      configfilepath: this.configfilepath,
      newconfig: this.newconfig?.toObject(),
      previousconfig: this.previousconfig?.toObject(),
    };
  }
}

export class ProtoCmdDelete {
  static readonly typeName = 'ProtoCmdDelete';
  private openedfordelete: ProtoXQFileResponse[] | undefined = undefined;
  private skipped: ProtoSkippedFileResponse[] | undefined = undefined;
  getOpenedfordeleteList(): ProtoXQFileResponse[] { return (this.openedfordelete ??= []); }
  setOpenedfordeleteList(v: ProtoXQFileResponse[]): void { this.openedfordelete = v; }
  addOpenedfordelete(v: ProtoXQFileResponse): void { this.getOpenedfordeleteList().push(v); }
  clearOpenedfordeleteList(): void { this.openedfordelete = undefined; }
  getSkippedList(): ProtoSkippedFileResponse[] { return (this.skipped ??= []); }
  setSkippedList(v: ProtoSkippedFileResponse[]): void { this.skipped = v; }
  addSkipped(v: ProtoSkippedFileResponse): void { this.getSkippedList().push(v); }
  clearSkippedList(): void { this.skipped = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdDelete { return ProtoCmdDelete.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdDelete()): ProtoCmdDelete {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.addOpenedfordelete(r.record(ProtoXQFileResponse)); break;
        case 18: m.addSkipped(r.record(ProtoSkippedFileResponse)); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.openedfordelete) for (const v of this.openedfordelete) w.record(10, v);
    if (this.skipped) for (const v of this.skipped) w.record(18, v);
  }
  toObject(): ObjectForm {
    return {
      openedfordeleteList: this.getOpenedfordeleteList().map((v) => v.toObject()),
      skippedList: this.getSkippedList().map((v) => v.toObject()),
    };
  }
}

export class ProtoCmdDescribeCli {
  static readonly typeName = 'ProtoCmdDescribeCli';
  private commands: ProtoCmdDescribeCliCommand[] | undefined = undefined;
  private schemas: ProtoCmdDescribeCliSchema[] | undefined = undefined;
  private version = '';
  getCommandsList(): ProtoCmdDescribeCliCommand[] { return (this.commands ??= []); }
  setCommandsList(v: ProtoCmdDescribeCliCommand[]): void { this.commands = v; }
  addCommands(v: ProtoCmdDescribeCliCommand): void { this.getCommandsList().push(v); }
  clearCommandsList(): void { this.commands = undefined; }
  getSchemasList(): ProtoCmdDescribeCliSchema[] { return (this.schemas ??= []); }
  setSchemasList(v: ProtoCmdDescribeCliSchema[]): void { this.schemas = v; }
  addSchemas(v: ProtoCmdDescribeCliSchema): void { this.getSchemasList().push(v); }
  clearSchemasList(): void { this.schemas = undefined; }
  getVersion(): string { return this.version; }
  setVersion(v: string): void { this.version = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdDescribeCli { return ProtoCmdDescribeCli.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdDescribeCli()): ProtoCmdDescribeCli {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.addCommands(r.record(ProtoCmdDescribeCliCommand)); break;
        case 18: m.addSchemas(r.record(ProtoCmdDescribeCliSchema)); break;
        case 26: m.version = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.commands) for (const v of this.commands) w.record(10, v);
    if (this.schemas) for (const v of this.schemas) w.record(18, v);
    if (this.version) w.uint32(26).string(this.version);
  }
  toObject(): ObjectForm {
    return {
      commandsList: this.getCommandsList().map((v) => v.toObject()),
      schemasList: this.getSchemasList().map((v) => v.toObject()),
      version: this.version,
    };
  }
}

export class ProtoCmdDescribeCliCommand {
  static readonly typeName = 'ProtoCmdDescribeCliCommand';
  private aliases: string[] | undefined = undefined;
  private deprecated = '';
  private example = '';
  private experimental = false;
  private flags: ProtoCmdDescribeCliFlag[] | undefined = undefined;
  private hassubcmds = false;
  private hidden = false;
  private long = '';
  private path: string[] | undefined = undefined;
  private responsetype = '';
  private runnable = false;
  private short = '';
  private use = '';
  getAliasesList(): string[] { return (this.aliases ??= []); }
  setAliasesList(v: string[]): void { this.aliases = v; }
  addAliases(v: string): void { this.getAliasesList().push(v); }
  clearAliasesList(): void { this.aliases = undefined; }
  getDeprecated(): string { return this.deprecated; }
  setDeprecated(v: string): void { this.deprecated = v; }
  getExample(): string { return this.example; }
  setExample(v: string): void { this.example = v; }
  getExperimental(): boolean { return this.experimental; }
  setExperimental(v: boolean): void { this.experimental = v; }
  getFlagsList(): ProtoCmdDescribeCliFlag[] { return (this.flags ??= []); }
  setFlagsList(v: ProtoCmdDescribeCliFlag[]): void { this.flags = v; }
  addFlags(v: ProtoCmdDescribeCliFlag): void { this.getFlagsList().push(v); }
  clearFlagsList(): void { this.flags = undefined; }
  getHassubcmds(): boolean { return this.hassubcmds; }
  setHassubcmds(v: boolean): void { this.hassubcmds = v; }
  getHidden(): boolean { return this.hidden; }
  setHidden(v: boolean): void { this.hidden = v; }
  getLong(): string { return this.long; }
  setLong(v: string): void { this.long = v; }
  getPathList(): string[] { return (this.path ??= []); }
  setPathList(v: string[]): void { this.path = v; }
  addPath(v: string): void { this.getPathList().push(v); }
  clearPathList(): void { this.path = undefined; }
  getResponsetype(): string { return this.responsetype; }
  setResponsetype(v: string): void { this.responsetype = v; }
  getRunnable(): boolean { return this.runnable; }
  setRunnable(v: boolean): void { this.runnable = v; }
  getShort(): string { return this.short; }
  setShort(v: string): void { this.short = v; }
  getUse(): string { return this.use; }
  setUse(v: string): void { this.use = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdDescribeCliCommand { return ProtoCmdDescribeCliCommand.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdDescribeCliCommand()): ProtoCmdDescribeCliCommand {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.addAliases(r.string()); break;
        case 18: m.deprecated = r.string(); break;
        case 26: m.example = r.string(); break;
        case 32: m.experimental = r.bool(); break;
        case 42: m.addFlags(r.record(ProtoCmdDescribeCliFlag)); break;
        case 48: m.hassubcmds = r.bool(); break;
        case 56: m.hidden = r.bool(); break;
        case 66: m.long = r.string(); break;
        case 74: m.addPath(r.string()); break;
        case 82: m.responsetype = r.string(); break;
        case 88: m.runnable = r.bool(); break;
        case 98: m.short = r.string(); break;
        case 106: m.use = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.aliases) for (const v of this.aliases) w.uint32(10).string(v);
    if (this.deprecated) w.uint32(18).string(this.deprecated);
    if (this.example) w.uint32(26).string(this.example);
    if (this.experimental) w.uint32(32).bool(this.experimental);
    if (this.flags) for (const v of this.flags) w.record(42, v);
    if (this.hassubcmds) w.uint32(48).bool(this.hassubcmds);
    if (this.hidden) w.uint32(56).bool(this.hidden);
    if (this.long) w.uint32(66).string(this.long);
    if (this.path) for (const v of this.path) w.uint32(74).string(v);
    if (this.responsetype) w.uint32(82).string(this.responsetype);
    if (this.runnable) w.uint32(88).bool(this.runnable);
    if (this.short) w.uint32(98).string(this.short);
    if (this.use) w.uint32(106).string(this.use);
  }
  toObject(): ObjectForm {
    return {
      aliasesList: this.getAliasesList().slice(),
      deprecated: this.deprecated,
      example: this.example,
      experimental: this.experimental,
      flagsList: this.getFlagsList().map((v) => v.toObject()),
      hassubcmds: this.hassubcmds,
      hidden: this.hidden,
      pb_long: this.long,
      pathList: this.getPathList().slice(),
      responsetype: this.responsetype,
      runnable: this.runnable,
      pb_short: this.short,
      use: this.use,
    };
  }
}

export class ProtoCmdDescribeCliField {
  static readonly typeName = 'ProtoCmdDescribeCliField';
  private jsontag = '';
  private name = '';
  private type = '';
  getJsontag(): string { return this.jsontag; }
  setJsontag(v: string): void { this.jsontag = v; }
  getName(): string { return this.name; }
  setName(v: string): void { this.name = v; }
  getType(): string { return this.type; }
  setType(v: string): void { this.type = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdDescribeCliField { return ProtoCmdDescribeCliField.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdDescribeCliField()): ProtoCmdDescribeCliField {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.jsontag = r.string(); break;
        case 18: m.name = r.string(); break;
        case 26: m.type = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.jsontag) w.uint32(10).string(this.jsontag);
    if (this.name) w.uint32(18).string(this.name);
    if (this.type) w.uint32(26).string(this.type);
  }
  toObject(): ObjectForm {
    return {
      jsontag: this.jsontag,
      name: this.name,
      type: this.type,
    };
  }
}

export class ProtoCmdDescribeCliFlag {
  static readonly typeName = 'ProtoCmdDescribeCliFlag';
  private default = '';
  private description = '';
  private name = '';
  private persistent = false;
  private shorthand = '';
  private type = '';
  getDefault(): string { return this.default; }
  setDefault(v: string): void { this.default = v; }
  getDescription(): string { return this.description; }
  setDescription(v: string): void { this.description = v; }
  getName(): string { return this.name; }
  setName(v: string): void { this.name = v; }
  getPersistent(): boolean { return this.persistent; }
  setPersistent(v: boolean): void { this.persistent = v; }
  getShorthand(): string { return this.shorthand; }
  setShorthand(v: string): void { this.shorthand = v; }
  getType(): string { return this.type; }
  setType(v: string): void { this.type = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdDescribeCliFlag { return ProtoCmdDescribeCliFlag.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdDescribeCliFlag()): ProtoCmdDescribeCliFlag {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.default = r.string(); break;
        case 18: m.description = r.string(); break;
        case 26: m.name = r.string(); break;
        case 32: m.persistent = r.bool(); break;
        case 42: m.shorthand = r.string(); break;
        case 50: m.type = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.default) w.uint32(10).string(this.default);
    if (this.description) w.uint32(18).string(this.description);
    if (this.name) w.uint32(26).string(this.name);
    if (this.persistent) w.uint32(32).bool(this.persistent);
    if (this.shorthand) w.uint32(42).string(this.shorthand);
    if (this.type) w.uint32(50).string(this.type);
  }
  toObject(): ObjectForm {
    return {
      pb_default: this.default,
      description: this.description,
      name: this.name,
      persistent: this.persistent,
      shorthand: this.shorthand,
      type: this.type,
    };
  }
}

export class ProtoCmdDescribeCliSchema {
  static readonly typeName = 'ProtoCmdDescribeCliSchema';
  private fields: ProtoCmdDescribeCliField[] | undefined = undefined;
  private name = '';
  private version = 0;
  getFieldsList(): ProtoCmdDescribeCliField[] { return (this.fields ??= []); }
  setFieldsList(v: ProtoCmdDescribeCliField[]): void { this.fields = v; }
  addFields(v: ProtoCmdDescribeCliField): void { this.getFieldsList().push(v); }
  clearFieldsList(): void { this.fields = undefined; }
  getName(): string { return this.name; }
  setName(v: string): void { this.name = v; }
  getVersion(): number { return this.version; }
  setVersion(v: number): void { this.version = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdDescribeCliSchema { return ProtoCmdDescribeCliSchema.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdDescribeCliSchema()): ProtoCmdDescribeCliSchema {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.addFields(r.record(ProtoCmdDescribeCliField)); break;
        case 18: m.name = r.string(); break;
        case 24: m.version = r.int64Number(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.fields) for (const v of this.fields) w.record(10, v);
    if (this.name) w.uint32(18).string(this.name);
    if (this.version) w.uint32(24).int64Number(this.version);
  }
  toObject(): ObjectForm {
    return {
      fieldsList: this.getFieldsList().map((v) => v.toObject()),
      name: this.name,
      version: this.version,
    };
  }
}

export class ProtoCmdDescribeCodeReview {
  static readonly typeName = 'ProtoCmdDescribeCodeReview';
  private available = false;
  private codereviewurl = '';
  private error = '';
  private reviewid = 0;
  private statelabel = '';
  getAvailable(): boolean { return this.available; }
  setAvailable(v: boolean): void { this.available = v; }
  getCodereviewurl(): string { return this.codereviewurl; }
  setCodereviewurl(v: string): void { this.codereviewurl = v; }
  getError(): string { return this.error; }
  setError(v: string): void { this.error = v; }
  getReviewid(): number { return this.reviewid; }
  setReviewid(v: number): void { this.reviewid = v; }
  getStatelabel(): string { return this.statelabel; }
  setStatelabel(v: string): void { this.statelabel = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdDescribeCodeReview { return ProtoCmdDescribeCodeReview.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdDescribeCodeReview()): ProtoCmdDescribeCodeReview {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 8: m.available = r.bool(); break;
        case 18: m.codereviewurl = r.string(); break;
        case 26: m.error = r.string(); break;
        case 32: m.reviewid = r.uint64Number(); break;
        case 42: m.statelabel = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.available) w.uint32(8).bool(this.available);
    if (this.codereviewurl) w.uint32(18).string(this.codereviewurl);
    if (this.error) w.uint32(26).string(this.error);
    if (this.reviewid) w.uint32(32).uint64Number(this.reviewid);
    if (this.statelabel) w.uint32(42).string(this.statelabel);
  }
  toObject(): ObjectForm {
    return {
      available: this.available,
      codereviewurl: this.codereviewurl,
      error: this.error,
      reviewid: this.reviewid,
      statelabel: this.statelabel,
    };
  }
}

export class ProtoCmdDescribeConfig {
  static readonly typeName = 'ProtoCmdDescribeConfig';
  private apilevel = 0;
  private charset = '';
  private client = '';
  private cwd = '';
  private debug = 0;
  private envvars: ProtoCmdDescribeConfigEnvVar[] | undefined = undefined;
  private envirofile = '';
  private getxqconfigfile = '';
  private graph = false;
  private host = '';
  private identify = '';
  private ignorefile = '';
  private language = '';
  private xqpassRuntime = false;
  private port = '';
  private servercasesensitive = false;
  private serverlevel = 0;
  private serverunicode = false;
  private streams = false;
  private tagged = false;
  private ticketfile = '';
  private track = false;
  private trustfile = '';
  private user = '';
  private version = '';
  getApilevel(): number { return this.apilevel; }
  setApilevel(v: number): void { this.apilevel = v; }
  getCharset(): string { return this.charset; }
  setCharset(v: string): void { this.charset = v; }
  getClient(): string { return this.client; }
  setClient(v: string): void { this.client = v; }
  getCwd(): string { return this.cwd; }
  setCwd(v: string): void { this.cwd = v; }
  getDebug(): number { return this.debug; }
  setDebug(v: number): void { this.debug = v; }
  getEnvvarsList(): ProtoCmdDescribeConfigEnvVar[] { return (this.envvars ??= []); }
  setEnvvarsList(v: ProtoCmdDescribeConfigEnvVar[]): void { this.envvars = v; }
  addEnvvars(v: ProtoCmdDescribeConfigEnvVar): void { this.getEnvvarsList().push(v); }
  clearEnvvarsList(): void { this.envvars = undefined; }
  getEnvirofile(): string { return this.envirofile; }
  setEnvirofile(v: string): void { this.envirofile = v; }
  getGetxqconfigfile(): string { return this.getxqconfigfile; }
  setGetxqconfigfile(v: string): void { this.getxqconfigfile = v; }
  getGraph(): boolean { return this.graph; }
  setGraph(v: boolean): void { this.graph = v; }
  getHost(): string { return this.host; }
  setHost(v: string): void { this.host = v; }
  getIdentify(): string { return this.identify; }
  setIdentify(v: string): void { this.identify = v; }
  getIgnorefile(): string { return this.ignorefile; }
  setIgnorefile(v: string): void { this.ignorefile = v; }
  getLanguage(): string { return this.language; }
  setLanguage(v: string): void { this.language = v; }
  getXqpassRuntime(): boolean { return this.xqpassRuntime; }
  setXqpassRuntime(v: boolean): void { this.xqpassRuntime = v; }
  getPort(): string { return this.port; }
  setPort(v: string): void { this.port = v; }
  getServercasesensitive(): boolean { return this.servercasesensitive; }
  setServercasesensitive(v: boolean): void { this.servercasesensitive = v; }
  getServerlevel(): number { return this.serverlevel; }
  setServerlevel(v: number): void { this.serverlevel = v; }
  getServerunicode(): boolean { return this.serverunicode; }
  setServerunicode(v: boolean): void { this.serverunicode = v; }
  getStreams(): boolean { return this.streams; }
  setStreams(v: boolean): void { this.streams = v; }
  getTagged(): boolean { return this.tagged; }
  setTagged(v: boolean): void { this.tagged = v; }
  getTicketfile(): string { return this.ticketfile; }
  setTicketfile(v: string): void { this.ticketfile = v; }
  getTrack(): boolean { return this.track; }
  setTrack(v: boolean): void { this.track = v; }
  getTrustfile(): string { return this.trustfile; }
  setTrustfile(v: string): void { this.trustfile = v; }
  getUser(): string { return this.user; }
  setUser(v: string): void { this.user = v; }
  getVersion(): string { return this.version; }
  setVersion(v: string): void { this.version = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdDescribeConfig { return ProtoCmdDescribeConfig.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdDescribeConfig()): ProtoCmdDescribeConfig {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 8: m.apilevel = r.int64Number(); break;
        case 18: m.charset = r.string(); break;
        case 26: m.client = r.string(); break;
        case 34: m.cwd = r.string(); break;
        case 40: m.debug = r.int64Number(); break;
        case 50: m.addEnvvars(r.record(ProtoCmdDescribeConfigEnvVar)); break;
        case 58: m.envirofile = r.string(); break;
        case 66: m.getxqconfigfile = r.string(); break;
        case 72: m.graph = r.bool(); break;
        case 82: m.host = r.string(); break;
        case 90: m.identify = r.string(); break;
        case 98: m.ignorefile = r.string(); break;
        case 106: m.language = r.string(); break;
        case 112: m.xqpassRuntime = r.bool(); break;
        case 122: m.port = r.string(); break;
        case 128: m.servercasesensitive = r.bool(); break;
        case 136: m.serverlevel = r.int64Number(); break;
        case 144: m.serverunicode = r.bool(); break;
        case 152: m.streams = r.bool(); break;
        case 160: m.tagged = r.bool(); break;
        case 170: m.ticketfile = r.string(); break;
        case 176: m.track = r.bool(); break;
        case 186: m.trustfile = r.string(); break;
        case 194: m.user = r.string(); break;
        case 202: m.version = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.apilevel) w.uint32(8).int64Number(this.apilevel);
    if (this.charset) w.uint32(18).string(this.charset);
    if (this.client) w.uint32(26).string(this.client);
    if (this.cwd) w.uint32(34).string(this.cwd);
    if (this.debug) w.uint32(40).int64Number(this.debug);
    if (this.envvars) for (const v of this.envvars) w.record(50, v);
    if (this.envirofile) w.uint32(58).string(this.envirofile);
    if (this.getxqconfigfile) w.uint32(66).string(this.getxqconfigfile);
    if (this.graph) w.uint32(72).bool(this.graph);
    if (this.host) w.uint32(82).string(this.host);
    if (this.identify) w.uint32(90).string(this.identify);
    if (this.ignorefile) w.uint32(98).string(this.ignorefile);
    if (this.language) w.uint32(106).string(this.language);
    if (this.xqpassRuntime) w.uint32(112).bool(this.xqpassRuntime);
    if (this.port) w.uint32(122).string(this.port);
    if (this.servercasesensitive) w.uint32(128).bool(this.servercasesensitive);
    if (this.serverlevel) w.uint32(136).int64Number(this.serverlevel);
    if (this.serverunicode) w.uint32(144).bool(this.serverunicode);
    if (this.streams) w.uint32(152).bool(this.streams);
    if (this.tagged) w.uint32(160).bool(this.tagged);
    if (this.ticketfile) w.uint32(170).string(this.ticketfile);
    if (this.track) w.uint32(176).bool(this.track);
    if (this.trustfile) w.uint32(186).string(this.trustfile);
    if (this.user) w.uint32(194).string(this.user);
    if (this.version) w.uint32(202).string(this.version);
  }
  toObject(): ObjectForm {
    return {
      apilevel: this.apilevel,
      charset: this.charset,
      client: this.client,
      cwd: this.cwd,
      debug: this.debug,
      envvarsList: this.getEnvvarsList().map((v) => v.toObject()),
      envirofile: this.envirofile,
      getxqconfigfile: this.getxqconfigfile,
      graph: this.graph,
      host: this.host,
      identify: this.identify,
      ignorefile: this.ignorefile,
      language: this.language,
      xqpassRuntime: this.xqpassRuntime,
      port: this.port,
      servercasesensitive: this.servercasesensitive,
      serverlevel: this.serverlevel,
      serverunicode: this.serverunicode,
      streams: this.streams,
      tagged: this.tagged,
      ticketfile: this.ticketfile,
      track: this.track,
      trustfile: this.trustfile,
      user: this.user,
      version: this.version,
    };
  }
}

export class ProtoCmdDescribeConfigEnvVar {
  static readonly typeName = 'ProtoCmdDescribeConfigEnvVar';
  private name = '';
  private source = '';
  private sourcepath = '';
  private value = '';
  getName(): string { return this.name; }
  setName(v: string): void { this.name = v; }
  getSource(): string { return this.source; }
  setSource(v: string): void { this.source = v; }
  getSourcepath(): string { return this.sourcepath; }
  setSourcepath(v: string): void { this.sourcepath = v; }
  getValue(): string { return this.value; }
  setValue(v: string): void { this.value = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdDescribeConfigEnvVar { return ProtoCmdDescribeConfigEnvVar.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdDescribeConfigEnvVar()): ProtoCmdDescribeConfigEnvVar {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.name = r.string(); break;
        case 18: m.source = r.string(); break;
        case 26: m.sourcepath = r.string(); break;
        case 34: m.value = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.name) w.uint32(10).string(this.name);
    if (this.source) w.uint32(18).string(this.source);
    if (this.sourcepath) w.uint32(26).string(this.sourcepath);
    if (this.value) w.uint32(34).string(this.value);
  }
  toObject(): ObjectForm {
    return {
      name: this.name,
      source: this.source,
      sourcepath: this.sourcepath,
      value: this.value,
    };
  }
}

export class ProtoCmdDescribeFstat {
  static readonly typeName = 'ProtoCmdDescribeFstat';
  private fstats: ProtoXQFstatResponse[] | undefined = undefined;
  private skipped: ProtoSkippedFileResponse[] | undefined = undefined;
  getFstatsList(): ProtoXQFstatResponse[] { return (this.fstats ??= []); }
  setFstatsList(v: ProtoXQFstatResponse[]): void { this.fstats = v; }
  addFstats(v: ProtoXQFstatResponse): void { this.getFstatsList().push(v); }
  clearFstatsList(): void { this.fstats = undefined; }
  getSkippedList(): ProtoSkippedFileResponse[] { return (this.skipped ??= []); }
  setSkippedList(v: ProtoSkippedFileResponse[]): void { this.skipped = v; }
  addSkipped(v: ProtoSkippedFileResponse): void { this.getSkippedList().push(v); }
  clearSkippedList(): void { this.skipped = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdDescribeFstat { return ProtoCmdDescribeFstat.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdDescribeFstat()): ProtoCmdDescribeFstat {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.addFstats(r.record(ProtoXQFstatResponse)); break;
        case 18: m.addSkipped(r.record(ProtoSkippedFileResponse)); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.fstats) for (const v of this.fstats) w.record(10, v);
    if (this.skipped) for (const v of this.skipped) w.record(18, v);
  }
  toObject(): ObjectForm {
    return {
      fstatsList: this.getFstatsList().map((v) => v.toObject()),
      skippedList: this.getSkippedList().map((v) => v.toObject()),
    };
  }
}

export class ProtoCmdDescribeInfo {
  static readonly typeName = 'ProtoCmdDescribeInfo';
  private additionalfields: string[] | undefined = undefined;
  private dirinfo: ProtoDirInfo | undefined = undefined;
  private info: ProtoXQInfoResponse | undefined = undefined;
  private system: ProtoCmdDescribeInfoSystem | undefined = undefined;
  getAdditionalfieldsList(): string[] { return (this.additionalfields ??= []); }
  setAdditionalfieldsList(v: string[]): void { this.additionalfields = v; }
  addAdditionalfields(v: string): void { this.getAdditionalfieldsList().push(v); }
  clearAdditionalfieldsList(): void { this.additionalfields = undefined; }
  getDirinfo(): ProtoDirInfo | undefined { return this.dirinfo; }
  setDirinfo(v: ProtoDirInfo | undefined): void { this.dirinfo = v; }
  hasDirinfo(): boolean { return this.dirinfo !== undefined; }
  clearDirinfo(): void { this.dirinfo = undefined; }
  getInfo(): ProtoXQInfoResponse | undefined { return this.info; }
  setInfo(v: ProtoXQInfoResponse | undefined): void { this.info = v; }
  hasInfo(): boolean { return this.info !== undefined; }
  clearInfo(): void { this.info = undefined; }
  getSystem(): ProtoCmdDescribeInfoSystem | undefined { return this.system; }
  setSystem(v: ProtoCmdDescribeInfoSystem | undefined): void { this.system = v; }
  hasSystem(): boolean { return this.system !== undefined; }
  clearSystem(): void { this.system = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdDescribeInfo { return ProtoCmdDescribeInfo.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdDescribeInfo()): ProtoCmdDescribeInfo {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.addAdditionalfields(r.string()); break;
        case 18: m.dirinfo = r.record(ProtoDirInfo); break;
        case 26: m.info = r.record(ProtoXQInfoResponse); break;
        case 34: m.system = r.record(ProtoCmdDescribeInfoSystem); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.additionalfields) for (const v of this.additionalfields) w.uint32(10).string(v);
    if (this.dirinfo) w.record(18, this.dirinfo);
    if (this.info) w.record(26, this.info);
    if (this.system) w.record(34, this.system);
  }
  toObject(): ObjectForm {
    return {
      additionalfieldsList: this.getAdditionalfieldsList().slice(),
      dirinfo: this.dirinfo?.toObject(),
      info: this.info?.toObject(),
      system: this.system?.toObject(),
    };
  }
}

export class ProtoCmdDescribeInfoSystem {
  static readonly typeName = 'ProtoCmdDescribeInfoSystem';
  private arch = '';
  private goversion = '';
  private hostname = '';
  private os = '';
  private user = '';
  private workingdir = '';
  getArch(): string { return this.arch; }
  setArch(v: string): void { this.arch = v; }
  getGoversion(): string { return this.goversion; }
  setGoversion(v: string): void { this.goversion = v; }
  getHostname(): string { return this.hostname; }
  setHostname(v: string): void { this.hostname = v; }
  getOs(): string { return this.os; }
  setOs(v: string): void { this.os = v; }
  getUser(): string { return this.user; }
  setUser(v: string): void { this.user = v; }
  getWorkingdir(): string { return this.workingdir; }
  setWorkingdir(v: string): void { this.workingdir = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdDescribeInfoSystem { return ProtoCmdDescribeInfoSystem.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdDescribeInfoSystem()): ProtoCmdDescribeInfoSystem {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.arch = r.string(); break;
        case 18: m.goversion = r.string(); break;
        case 26: m.hostname = r.string(); break;
        case 34: m.os = r.string(); break;
        case 42: m.user = r.string(); break;
        case 50: m.workingdir = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.arch) w.uint32(10).string(this.arch);
    if (this.goversion) w.uint32(18).string(this.goversion);
    if (this.hostname) w.uint32(26).string(this.hostname);
    if (this.os) w.uint32(34).string(this.os);
    if (this.user) w.uint32(42).string(this.user);
    if (this.workingdir) w.uint32(50).string(this.workingdir);
  }
  toObject(): ObjectForm {
    return {
      arch: this.arch,
      goversion: this.goversion,
      hostname: this.hostname,
      os: this.os,
      user: this.user,
      workingdir: this.workingdir,
    };
  }
}

export class ProtoCmdDescribeStorage {
  static readonly typeName = 'ProtoCmdDescribeStorage';
  private areas: ProtoStorageArea[] | undefined = undefined;
  private total = 0;
  getAreasList(): ProtoStorageArea[] { return (this.areas ??= []); }
  setAreasList(v: ProtoStorageArea[]): void { this.areas = v; }
  addAreas(v: ProtoStorageArea): void { this.getAreasList().push(v); }
  clearAreasList(): void { this.areas = undefined; }
  getTotal(): number { return this.total; }
  setTotal(v: number): void { this.total = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdDescribeStorage { return ProtoCmdDescribeStorage.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdDescribeStorage()): ProtoCmdDescribeStorage {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.addAreas(r.record(ProtoStorageArea)); break;
        case 16: m.total = r.int64Number(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.areas) for (const v of this.areas) w.record(10, v);
    if (this.total) w.uint32(16).int64Number(this.total);
  }
  toObject(): ObjectForm {
    return {
      areasList: this.getAreasList().map((v) => v.toObject()),
      total: this.total,
    };
  }
}

export class ProtoCmdDescribeStream {
  static readonly typeName = 'ProtoCmdDescribeStream';
  private streams: ProtoCmdDescribeStreamEntry[] | undefined = undefined;
  getStreamsList(): ProtoCmdDescribeStreamEntry[] { return (this.streams ??= []); }
  setStreamsList(v: ProtoCmdDescribeStreamEntry[]): void { this.streams = v; }
  addStreams(v: ProtoCmdDescribeStreamEntry): void { this.getStreamsList().push(v); }
  clearStreamsList(): void { this.streams = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdDescribeStream { return ProtoCmdDescribeStream.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdDescribeStream()): ProtoCmdDescribeStream {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.addStreams(r.record(ProtoCmdDescribeStreamEntry)); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.streams) for (const v of this.streams) w.record(10, v);
  }
  toObject(): ObjectForm {
    return {
      streamsList: this.getStreamsList().map((v) => v.toObject()),
    };
  }
}

export class ProtoCmdDescribeStreamEntry {
  static readonly typeName = 'ProtoCmdDescribeStreamEntry';
  private paths: ProtoCmdDescribeStreamPaths | undefined = undefined;
  private stream: ProtoXQStreamResponse | undefined = undefined;
  getPaths(): ProtoCmdDescribeStreamPaths | undefined { return this.paths; }
  setPaths(v: ProtoCmdDescribeStreamPaths | undefined): void { this.paths = v; }
  hasPaths(): boolean { return this.paths !== undefined; }
  clearPaths(): void { this.paths = undefined; }
  getStream(): ProtoXQStreamResponse | undefined { return this.stream; }
  setStream(v: ProtoXQStreamResponse | undefined): void { this.stream = v; }
  hasStream(): boolean { return this.stream !== undefined; }
  clearStream(): void { this.stream = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdDescribeStreamEntry { return ProtoCmdDescribeStreamEntry.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdDescribeStreamEntry()): ProtoCmdDescribeStreamEntry {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.paths = r.record(ProtoCmdDescribeStreamPaths); break;
        case 18: m.stream = r.record(ProtoXQStreamResponse); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.paths) w.record(10, this.paths);
    if (this.stream) w.record(18, this.stream);
  }
  toObject(): ObjectForm {
    return {
      paths: this.paths?.toObject(),
      stream: this.stream?.toObject(),
    };
  }
}

export class ProtoCmdDescribeStreamPaths {
  static readonly typeName = 'ProtoCmdDescribeStreamPaths';
  private hasimportpaths = false;
  private paths: string[] | undefined = undefined;
  getHasimportpaths(): boolean { return this.hasimportpaths; }
  setHasimportpaths(v: boolean): void { this.hasimportpaths = v; }
  getPathsList(): string[] { return (this.paths ??= []); }
  setPathsList(v: string[]): void { this.paths = v; }
  addPaths(v: string): void { this.getPathsList().push(v); }
  clearPathsList(): void { this.paths = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdDescribeStreamPaths { return ProtoCmdDescribeStreamPaths.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdDescribeStreamPaths()): ProtoCmdDescribeStreamPaths {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 8: m.hasimportpaths = r.bool(); break;
        case 18: m.addPaths(r.string()); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.hasimportpaths) w.uint32(8).bool(this.hasimportpaths);
    if (this.paths) for (const v of this.paths) w.uint32(18).string(v);
  }
  toObject(): ObjectForm {
    return {
      hasimportpaths: this.hasimportpaths,
      pathsList: this.getPathsList().slice(),
    };
  }
}

export class ProtoCmdDescribeStreamStatus {
  static readonly typeName = 'ProtoCmdDescribeStreamStatus';
  private copyupallowed = false;
  private copyupavailable = false;
  private copyupchanges: ProtoXQChangesResponse[] | undefined = undefined;
  private firmerthanparent = false;
  private fromresult = '';
  private integfromparenthow = '';
  private integtoparenthow = '';
  private mergedownallowed = false;
  private mergedownavailable = false;
  private mergedownchanges: ProtoXQChangesResponse[] | undefined = undefined;
  private parent = '';
  private parenttype = '';
  private stream = '';
  private toresult = '';
  private type = '';
  getCopyupallowed(): boolean { return this.copyupallowed; }
  setCopyupallowed(v: boolean): void { this.copyupallowed = v; }
  getCopyupavailable(): boolean { return this.copyupavailable; }
  setCopyupavailable(v: boolean): void { this.copyupavailable = v; }
  getCopyupchangesList(): ProtoXQChangesResponse[] { return (this.copyupchanges ??= []); }
  setCopyupchangesList(v: ProtoXQChangesResponse[]): void { this.copyupchanges = v; }
  addCopyupchanges(v: ProtoXQChangesResponse): void { this.getCopyupchangesList().push(v); }
  clearCopyupchangesList(): void { this.copyupchanges = undefined; }
  getFirmerthanparent(): boolean { return this.firmerthanparent; }
  setFirmerthanparent(v: boolean): void { this.firmerthanparent = v; }
  getFromresult(): string { return this.fromresult; }
  setFromresult(v: string): void { this.fromresult = v; }
  getIntegfromparenthow(): string { return this.integfromparenthow; }
  setIntegfromparenthow(v: string): void { this.integfromparenthow = v; }
  getIntegtoparenthow(): string { return this.integtoparenthow; }
  setIntegtoparenthow(v: string): void { this.integtoparenthow = v; }
  getMergedownallowed(): boolean { return this.mergedownallowed; }
  setMergedownallowed(v: boolean): void { this.mergedownallowed = v; }
  getMergedownavailable(): boolean { return this.mergedownavailable; }
  setMergedownavailable(v: boolean): void { this.mergedownavailable = v; }
  getMergedownchangesList(): ProtoXQChangesResponse[] { return (this.mergedownchanges ??= []); }
  setMergedownchangesList(v: ProtoXQChangesResponse[]): void { this.mergedownchanges = v; }
  addMergedownchanges(v: ProtoXQChangesResponse): void { this.getMergedownchangesList().push(v); }
  clearMergedownchangesList(): void { this.mergedownchanges = undefined; }
  getParent(): string { return this.parent; }
  setParent(v: string): void { this.parent = v; }
  getParenttype(): string { return this.parenttype; }
  setParenttype(v: string): void { this.parenttype = v; }
  getStream(): string { return this.stream; }
  setStream(v: string): void { this.stream = v; }
  getToresult(): string { return this.toresult; }
  setToresult(v: string): void { this.toresult = v; }
  getType(): string { return this.type; }
  setType(v: string): void { this.type = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdDescribeStreamStatus { return ProtoCmdDescribeStreamStatus.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdDescribeStreamStatus()): ProtoCmdDescribeStreamStatus {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 8: m.copyupallowed = r.bool(); break;
        case 16: m.copyupavailable = r.bool(); break;
        case 26: m.addCopyupchanges(r.record(ProtoXQChangesResponse)); break;
        case 32: m.firmerthanparent = r.bool(); break;
        case 42: m.fromresult = r.string(); break;
        case 50: m.integfromparenthow = r.string(); break;
        case 58: m.integtoparenthow = r.string(); break;
        case 64: m.mergedownallowed = r.bool(); break;
        case 72: m.mergedownavailable = r.bool(); break;
        case 82: m.addMergedownchanges(r.record(ProtoXQChangesResponse)); break;
        case 90: m.parent = r.string(); break;
        case 98: m.parenttype = r.string(); break;
        case 106: m.stream = r.string(); break;
        case 114: m.toresult = r.string(); break;
        case 122: m.type = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.copyupallowed) w.uint32(8).bool(this.copyupallowed);
    if (this.copyupavailable) w.uint32(16).bool(this.copyupavailable);
    if (this.copyupchanges) for (const v of this.copyupchanges) w.record(26, v);
    if (this.firmerthanparent) w.uint32(32).bool(this.firmerthanparent);
    if (this.fromresult) w.uint32(42).string(this.fromresult);
    if (this.integfromparenthow) w.uint32(50).string(this.integfromparenthow);
    if (this.integtoparenthow) w.uint32(58).string(this.integtoparenthow);
    if (this.mergedownallowed) w.uint32(64).bool(this.mergedownallowed);
    if (this.mergedownavailable) w.uint32(72).bool(this.mergedownavailable);
    if (this.mergedownchanges) for (const v of this.mergedownchanges) w.record(82, v);
    if (this.parent) w.uint32(90).string(this.parent);
    if (this.parenttype) w.uint32(98).string(this.parenttype);
    if (this.stream) w.uint32(106).string(this.stream);
    if (this.toresult) w.uint32(114).string(this.toresult);
    if (this.type) w.uint32(122).string(this.type);
  }
  toObject(): ObjectForm {
    return {
      copyupallowed: this.copyupallowed,
      copyupavailable: this.copyupavailable,
      copyupchangesList: this.getCopyupchangesList().map((v) => v.toObject()),
      firmerthanparent: this.firmerthanparent,
      fromresult: this.fromresult,
      integfromparenthow: this.integfromparenthow,
      integtoparenthow: this.integtoparenthow,
      mergedownallowed: this.mergedownallowed,
      mergedownavailable: this.mergedownavailable,
      mergedownchangesList: this.getMergedownchangesList().map((v) => v.toObject()),
      parent: this.parent,
      parenttype: this.parenttype,
      stream: this.stream,
      toresult: this.toresult,
      type: this.type,
    };
  }
}

export class ProtoCmdDescribeVersion {
  static readonly typeName = 'ProtoCmdDescribeVersion';
  private comparison: ProtoVersionItemComparison | undefined = undefined;
  private usage: ProtoVersionReachabilityPath[] | undefined = undefined;
  private version: ProtoVersion | undefined = undefined;
  getComparison(): ProtoVersionItemComparison | undefined { return this.comparison; }
  setComparison(v: ProtoVersionItemComparison | undefined): void { this.comparison = v; }
  hasComparison(): boolean { return this.comparison !== undefined; }
  clearComparison(): void { this.comparison = undefined; }
  getUsageList(): ProtoVersionReachabilityPath[] { return (this.usage ??= []); }
  setUsageList(v: ProtoVersionReachabilityPath[]): void { this.usage = v; }
  addUsage(v: ProtoVersionReachabilityPath): void { this.getUsageList().push(v); }
  clearUsageList(): void { this.usage = undefined; }
  getVersion(): ProtoVersion | undefined { return this.version; }
  setVersion(v: ProtoVersion | undefined): void { this.version = v; }
  hasVersion(): boolean { return this.version !== undefined; }
  clearVersion(): void { this.version = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdDescribeVersion { return ProtoCmdDescribeVersion.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdDescribeVersion()): ProtoCmdDescribeVersion {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.comparison = r.record(ProtoVersionItemComparison); break;
        case 18: m.addUsage(r.record(ProtoVersionReachabilityPath)); break;
        case 26: m.version = r.record(ProtoVersion); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.comparison) w.record(10, this.comparison);
    if (this.usage) for (const v of this.usage) w.record(18, v);
    if (this.version) w.record(26, this.version);
  }
  toObject(): ObjectForm {
    return {
      comparison: this.comparison?.toObject(),
      usageList: this.getUsageList().map((v) => v.toObject()),
      version: this.version?.toObject(),
    };
  }
}

export class ProtoCmdDiffFile {
  static readonly typeName = 'ProtoCmdDiffFile';
  private entries: ProtoDiffEntry[] | undefined = undefined;
  getEntriesList(): ProtoDiffEntry[] { return (this.entries ??= []); }
  setEntriesList(v: ProtoDiffEntry[]): void { this.entries = v; }
  addEntries(v: ProtoDiffEntry): void { this.getEntriesList().push(v); }
  clearEntriesList(): void { this.entries = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdDiffFile { return ProtoCmdDiffFile.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdDiffFile()): ProtoCmdDiffFile {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.addEntries(r.record(ProtoDiffEntry)); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.entries) for (const v of this.entries) w.record(10, v);
  }
  toObject(): ObjectForm {
    return {
      entriesList: this.getEntriesList().map((v) => v.toObject()),
    };
  }
}

export class ProtoCmdFetch {
  static readonly typeName = 'ProtoCmdFetch';
  private targets: string[] | undefined = undefined;
  getTargetsList(): string[] { return (this.targets ??= []); }
  setTargetsList(v: string[]): void { this.targets = v; }
  addTargets(v: string): void { this.getTargetsList().push(v); }
  clearTargetsList(): void { this.targets = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdFetch { return ProtoCmdFetch.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdFetch()): ProtoCmdFetch {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.addTargets(r.string()); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.targets) for (const v of this.targets) w.uint32(10).string(v);
  }
  toObject(): ObjectForm {
    return {
      targetsList: this.getTargetsList().slice(),
    };
  }
}

export class ProtoCmdFetchSync {
  static readonly typeName = 'ProtoCmdFetchSync';
  private change = '';
  private files: ProtoXQSyncFileResponse[] | undefined = undefined;
  private haschanges = false;
  private totalfilecount = '';
  private totalfilesize = '';
  getChange(): string { return this.change; }
  setChange(v: string): void { this.change = v; }
  getFilesList(): ProtoXQSyncFileResponse[] { return (this.files ??= []); }
  setFilesList(v: ProtoXQSyncFileResponse[]): void { this.files = v; }
  addFiles(v: ProtoXQSyncFileResponse): void { this.getFilesList().push(v); }
  clearFilesList(): void { this.files = undefined; }
  getHaschanges(): boolean { return this.haschanges; }
  setHaschanges(v: boolean): void { this.haschanges = v; }
  getTotalfilecount(): string { return this.totalfilecount; }
  setTotalfilecount(v: string): void { this.totalfilecount = v; }
  getTotalfilesize(): string { return this.totalfilesize; }
  setTotalfilesize(v: string): void { this.totalfilesize = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdFetchSync { return ProtoCmdFetchSync.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdFetchSync()): ProtoCmdFetchSync {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.change = r.string(); break;
        case 18: m.addFiles(r.record(ProtoXQSyncFileResponse)); break;
        case 24: m.haschanges = r.bool(); break;
        case 34: m.totalfilecount = r.string(); break;
        case 42: m.totalfilesize = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.change) w.uint32(10).string(this.change);
    if (this.files) for (const v of this.files) w.record(18, v);
    if (this.haschanges) w.uint32(24).bool(this.haschanges);
    if (this.totalfilecount) w.uint32(34).string(this.totalfilecount);
    if (this.totalfilesize) w.uint32(42).string(this.totalfilesize);
  }
  toObject(): ObjectForm {
    return {
      change: this.change,
      filesList: this.getFilesList().map((v) => v.toObject()),
      haschanges: this.haschanges,
      totalfilecount: this.totalfilecount,
      totalfilesize: this.totalfilesize,
    };
  }
}

export class ProtoCmdGenericAction {
  static readonly typeName = 'ProtoCmdGenericAction';
  private message = '';
  getMessage(): string { return this.message; }
  setMessage(v: string): void { this.message = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdGenericAction { return ProtoCmdGenericAction.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdGenericAction()): ProtoCmdGenericAction {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.message = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.message) w.uint32(10).string(this.message);
  }
  toObject(): ObjectForm {
    return {
      message: this.message,
    };
  }
}

export class ProtoCmdIgnore {
  static readonly typeName = 'ProtoCmdIgnore';
  private activeignorefile = '';
  private newentries: string[] | undefined = undefined;
  private openedforadd = false;
  private openedforedit = false;
  private synced = false;
  getActiveignorefile(): string { return this.activeignorefile; }
  setActiveignorefile(v: string): void { this.activeignorefile = v; }
  getNewentriesList(): string[] { return (this.newentries ??= []); }
  setNewentriesList(v: string[]): void { this.newentries = v; }
  addNewentries(v: string): void { this.getNewentriesList().push(v); }
  clearNewentriesList(): void { this.newentries = undefined; }
  getOpenedforadd(): boolean { return this.openedforadd; }
  setOpenedforadd(v: boolean): void { this.openedforadd = v; }
  getOpenedforedit(): boolean { return this.openedforedit; }
  setOpenedforedit(v: boolean): void { this.openedforedit = v; }
  getSynced(): boolean { return this.synced; }
  setSynced(v: boolean): void { this.synced = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdIgnore { return ProtoCmdIgnore.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdIgnore()): ProtoCmdIgnore {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.activeignorefile = r.string(); break;
        case 18: m.addNewentries(r.string()); break;
        case 24: m.openedforadd = r.bool(); break;
        case 32: m.openedforedit = r.bool(); break;
        case 40: m.synced = r.bool(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.activeignorefile) w.uint32(10).string(this.activeignorefile);
    if (this.newentries) for (const v of this.newentries) w.uint32(18).string(v);
    if (this.openedforadd) w.uint32(24).bool(this.openedforadd);
    if (this.openedforedit) w.uint32(32).bool(this.openedforedit);
    if (this.synced) w.uint32(40).bool(this.synced);
  }
  toObject(): ObjectForm {
    return {
      activeignorefile: this.activeignorefile,
      newentriesList: this.getNewentriesList().slice(),
      openedforadd: this.openedforadd,
      openedforedit: this.openedforedit,
      synced: this.synced,
    };
  }
}

export class ProtoCmdIsIgnored {
  static readonly typeName = 'ProtoCmdIsIgnored';
  private ignored: ProtoIgnoredItem[] | undefined = undefined;
  getIgnoredList(): ProtoIgnoredItem[] { return (this.ignored ??= []); }
  setIgnoredList(v: ProtoIgnoredItem[]): void { this.ignored = v; }
  addIgnored(v: ProtoIgnoredItem): void { this.getIgnoredList().push(v); }
  clearIgnoredList(): void { this.ignored = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdIsIgnored { return ProtoCmdIsIgnored.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdIsIgnored()): ProtoCmdIsIgnored {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.addIgnored(r.record(ProtoIgnoredItem)); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.ignored) for (const v of this.ignored) w.record(10, v);
  }
  toObject(): ObjectForm {
    return {
      ignoredList: this.getIgnoredList().map((v) => v.toObject()),
    };
  }
}

export class ProtoCmdIsTracked {
  static readonly typeName = 'ProtoCmdIsTracked';
  private tracked: ProtoTrackedItem[] | undefined = undefined;
  getTrackedList(): ProtoTrackedItem[] { return (this.tracked ??= []); }
  setTrackedList(v: ProtoTrackedItem[]): void { this.tracked = v; }
  addTracked(v: ProtoTrackedItem): void { this.getTrackedList().push(v); }
  clearTrackedList(): void { this.tracked = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdIsTracked { return ProtoCmdIsTracked.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdIsTracked()): ProtoCmdIsTracked {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.addTracked(r.record(ProtoTrackedItem)); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.tracked) for (const v of this.tracked) w.record(10, v);
  }
  toObject(): ObjectForm {
    return {
      trackedList: this.getTrackedList().map((v) => v.toObject()),
    };
  }
}

export class ProtoCmdListChangelistsPending {
  static readonly typeName = 'ProtoCmdListChangelistsPending';
  private changes: ProtoDetailedChange[] | undefined = undefined;
  getChangesList(): ProtoDetailedChange[] { return (this.changes ??= []); }
  setChangesList(v: ProtoDetailedChange[]): void { this.changes = v; }
  addChanges(v: ProtoDetailedChange): void { this.getChangesList().push(v); }
  clearChangesList(): void { this.changes = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdListChangelistsPending { return ProtoCmdListChangelistsPending.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdListChangelistsPending()): ProtoCmdListChangelistsPending {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.addChanges(r.record(ProtoDetailedChange)); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.changes) for (const v of this.changes) w.record(10, v);
  }
  toObject(): ObjectForm {
    return {
      changesList: this.getChangesList().map((v) => v.toObject()),
    };
  }
}

export class ProtoCmdListChangelistsShelved {
  static readonly typeName = 'ProtoCmdListChangelistsShelved';
  private changelists: ProtoXQChangesResponse[] | undefined = undefined;
  getChangelistsList(): ProtoXQChangesResponse[] { return (this.changelists ??= []); }
  setChangelistsList(v: ProtoXQChangesResponse[]): void { this.changelists = v; }
  addChangelists(v: ProtoXQChangesResponse): void { this.getChangelistsList().push(v); }
  clearChangelistsList(): void { this.changelists = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdListChangelistsShelved { return ProtoCmdListChangelistsShelved.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdListChangelistsShelved()): ProtoCmdListChangelistsShelved {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.addChangelists(r.record(ProtoXQChangesResponse)); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.changelists) for (const v of this.changelists) w.record(10, v);
  }
  toObject(): ObjectForm {
    return {
      changelistsList: this.getChangelistsList().map((v) => v.toObject()),
    };
  }
}

export class ProtoCmdListChangelistsSubmitted {
  static readonly typeName = 'ProtoCmdListChangelistsSubmitted';
  private changelists: ProtoXQChangesResponse[] | undefined = undefined;
  private currentchange: ProtoXQChangesResponse | undefined = undefined;
  getChangelistsList(): ProtoXQChangesResponse[] { return (this.changelists ??= []); }
  setChangelistsList(v: ProtoXQChangesResponse[]): void { this.changelists = v; }
  addChangelists(v: ProtoXQChangesResponse): void { this.getChangelistsList().push(v); }
  clearChangelistsList(): void { this.changelists = undefined; }
  getCurrentchange(): ProtoXQChangesResponse | undefined { return this.currentchange; }
  setCurrentchange(v: ProtoXQChangesResponse | undefined): void { this.currentchange = v; }
  hasCurrentchange(): boolean { return this.currentchange !== undefined; }
  clearCurrentchange(): void { this.currentchange = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdListChangelistsSubmitted { return ProtoCmdListChangelistsSubmitted.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdListChangelistsSubmitted()): ProtoCmdListChangelistsSubmitted {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.addChangelists(r.record(ProtoXQChangesResponse)); break;
        case 18: m.currentchange = r.record(ProtoXQChangesResponse); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.changelists) for (const v of this.changelists) w.record(10, v);
    if (this.currentchange) w.record(18, this.currentchange);
  }
  toObject(): ObjectForm {
    return {
      changelistsList: this.getChangelistsList().map((v) => v.toObject()),
      currentchange: this.currentchange?.toObject(),
    };
  }
}

export class ProtoCmdListClients {
  static readonly typeName = 'ProtoCmdListClients';
  private clients: ProtoXQClientsResponse[] | undefined = undefined;
  getClientsList(): ProtoXQClientsResponse[] { return (this.clients ??= []); }
  setClientsList(v: ProtoXQClientsResponse[]): void { this.clients = v; }
  addClients(v: ProtoXQClientsResponse): void { this.getClientsList().push(v); }
  clearClientsList(): void { this.clients = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdListClients { return ProtoCmdListClients.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdListClients()): ProtoCmdListClients {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.addClients(r.record(ProtoXQClientsResponse)); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.clients) for (const v of this.clients) w.record(10, v);
  }
  toObject(): ObjectForm {
    return {
      clientsList: this.getClientsList().map((v) => v.toObject()),
    };
  }
}

export class ProtoCmdListConflictsLocal {
  static readonly typeName = 'ProtoCmdListConflictsLocal';
  private conflicts: ProtoCmdRepoConflict[] | undefined = undefined;
  getConflictsList(): ProtoCmdRepoConflict[] { return (this.conflicts ??= []); }
  setConflictsList(v: ProtoCmdRepoConflict[]): void { this.conflicts = v; }
  addConflicts(v: ProtoCmdRepoConflict): void { this.getConflictsList().push(v); }
  clearConflictsList(): void { this.conflicts = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdListConflictsLocal { return ProtoCmdListConflictsLocal.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdListConflictsLocal()): ProtoCmdListConflictsLocal {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.addConflicts(r.record(ProtoCmdRepoConflict)); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.conflicts) for (const v of this.conflicts) w.record(10, v);
  }
  toObject(): ObjectForm {
    return {
      conflictsList: this.getConflictsList().map((v) => v.toObject()),
    };
  }
}

export class ProtoCmdListConflictsXQ {
  static readonly typeName = 'ProtoCmdListConflictsXQ';
  private conflicts: ProtoXQResolvePreviewResponse[] | undefined = undefined;
  getConflictsList(): ProtoXQResolvePreviewResponse[] { return (this.conflicts ??= []); }
  setConflictsList(v: ProtoXQResolvePreviewResponse[]): void { this.conflicts = v; }
  addConflicts(v: ProtoXQResolvePreviewResponse): void { this.getConflictsList().push(v); }
  clearConflictsList(): void { this.conflicts = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdListConflictsXQ { return ProtoCmdListConflictsXQ.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdListConflictsXQ()): ProtoCmdListConflictsXQ {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.addConflicts(r.record(ProtoXQResolvePreviewResponse)); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.conflicts) for (const v of this.conflicts) w.record(10, v);
  }
  toObject(): ObjectForm {
    return {
      conflictsList: this.getConflictsList().map((v) => v.toObject()),
    };
  }
}

export class ProtoCmdListDepots {
  static readonly typeName = 'ProtoCmdListDepots';
  private depots: ProtoXQDepotResponse[] | undefined = undefined;
  getDepotsList(): ProtoXQDepotResponse[] { return (this.depots ??= []); }
  setDepotsList(v: ProtoXQDepotResponse[]): void { this.depots = v; }
  addDepots(v: ProtoXQDepotResponse): void { this.getDepotsList().push(v); }
  clearDepotsList(): void { this.depots = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdListDepots { return ProtoCmdListDepots.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdListDepots()): ProtoCmdListDepots {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.addDepots(r.record(ProtoXQDepotResponse)); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.depots) for (const v of this.depots) w.record(10, v);
  }
  toObject(): ObjectForm {
    return {
      depotsList: this.getDepotsList().map((v) => v.toObject()),
    };
  }
}

export class ProtoCmdListExchanges {
  static readonly typeName = 'ProtoCmdListExchanges';
  private baseexchange: ProtoBaseExchange | undefined = undefined;
  private exchanges: ProtoVersionExchange[] | undefined = undefined;
  private pending: ProtoVersionExchange[] | undefined = undefined;
  getBaseexchange(): ProtoBaseExchange | undefined { return this.baseexchange; }
  setBaseexchange(v: ProtoBaseExchange | undefined): void { this.baseexchange = v; }
  hasBaseexchange(): boolean { return this.baseexchange !== undefined; }
  clearBaseexchange(): void { this.baseexchange = undefined; }
  getExchangesList(): ProtoVersionExchange[] { return (this.exchanges ??= []); }
  setExchangesList(v: ProtoVersionExchange[]): void { this.exchanges = v; }
  addExchanges(v: ProtoVersionExchange): void { this.getExchangesList().push(v); }
  clearExchangesList(): void { this.exchanges = undefined; }
  getPendingList(): ProtoVersionExchange[] { return (this.pending ??= []); }
  setPendingList(v: ProtoVersionExchange[]): void { this.pending = v; }
  addPending(v: ProtoVersionExchange): void { this.getPendingList().push(v); }
  clearPendingList(): void { this.pending = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdListExchanges { return ProtoCmdListExchanges.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdListExchanges()): ProtoCmdListExchanges {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.baseexchange = r.record(ProtoBaseExchange); break;
        case 18: m.addExchanges(r.record(ProtoVersionExchange)); break;
        case 26: m.addPending(r.record(ProtoVersionExchange)); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.baseexchange) w.record(10, this.baseexchange);
    if (this.exchanges) for (const v of this.exchanges) w.record(18, v);
    if (this.pending) for (const v of this.pending) w.record(26, v);
  }
  toObject(): ObjectForm {
    return {
      baseexchange: this.baseexchange?.toObject(),
      exchangesList: this.getExchangesList().map((v) => v.toObject()),
      pendingList: this.getPendingList().map((v) => v.toObject()),
    };
  }
}

export class ProtoCmdListExperiment {
  static readonly typeName = 'ProtoCmdListExperiment';
  private base = '';
  private description = '';
  private hash = '';
  private id = '';
  private label = '';
  private lastsubmitted = '';
  private name = '';
  private parent: ProtoCmdListExperimentParent | undefined = undefined;
  private properties: ProtoCmdListExperimentProperty[] | undefined = undefined;
  getBase(): string { return this.base; }
  setBase(v: string): void { this.base = v; }
  getDescription(): string { return this.description; }
  setDescription(v: string): void { this.description = v; }
  getHash(): string { return this.hash; }
  setHash(v: string): void { this.hash = v; }
  getId(): string { return this.id; }
  setId(v: string): void { this.id = v; }
  getLabel(): string { return this.label; }
  setLabel(v: string): void { this.label = v; }
  getLastsubmitted(): string { return this.lastsubmitted; }
  setLastsubmitted(v: string): void { this.lastsubmitted = v; }
  getName(): string { return this.name; }
  setName(v: string): void { this.name = v; }
  getParent(): ProtoCmdListExperimentParent | undefined { return this.parent; }
  setParent(v: ProtoCmdListExperimentParent | undefined): void { this.parent = v; }
  hasParent(): boolean { return this.parent !== undefined; }
  clearParent(): void { this.parent = undefined; }
  getPropertiesList(): ProtoCmdListExperimentProperty[] { return (this.properties ??= []); }
  setPropertiesList(v: ProtoCmdListExperimentProperty[]): void { this.properties = v; }
  addProperties(v: ProtoCmdListExperimentProperty): void { this.getPropertiesList().push(v); }
  clearPropertiesList(): void { this.properties = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdListExperiment { return ProtoCmdListExperiment.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdListExperiment()): ProtoCmdListExperiment {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.base = r.string(); break;
        case 18: m.description = r.string(); break;
        case 26: m.hash = r.string(); break;
        case 34: m.id = r.string(); break;
        case 42: m.label = r.string(); break;
        case 50: m.lastsubmitted = r.string(); break;
        case 58: m.name = r.string(); break;
        case 66: m.parent = r.record(ProtoCmdListExperimentParent); break;
        case 74: m.addProperties(r.record(ProtoCmdListExperimentProperty)); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.base) w.uint32(10).string(this.base);
    if (this.description) w.uint32(18).string(this.description);
    if (this.hash) w.uint32(26).string(this.hash);
    if (this.id) w.uint32(34).string(this.id);
    if (this.label) w.uint32(42).string(this.label);
    if (this.lastsubmitted) w.uint32(50).string(this.lastsubmitted);
    if (this.name) w.uint32(58).string(this.name);
    if (this.parent) w.record(66, this.parent);
    if (this.properties) for (const v of this.properties) w.record(74, v);
  }
  toObject(): ObjectForm {
    return {
      base: this.base,
      description: this.description,
      hash: this.hash,
      id: this.id,
      label: this.label,
      lastsubmitted: this.lastsubmitted,
      name: this.name,
      parent: this.parent?.toObject(),
      propertiesList: this.getPropertiesList().map((v) => v.toObject()),
    };
  }
}

export class ProtoCmdListExperimentParent {
  static readonly typeName = 'ProtoCmdListExperimentParent';
  private id = '';
  private label = '';
  private name = '';
  getId(): string { return this.id; }
  setId(v: string): void { this.id = v; }
  getLabel(): string { return this.label; }
  setLabel(v: string): void { this.label = v; }
  getName(): string { return this.name; }
  setName(v: string): void { this.name = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdListExperimentParent { return ProtoCmdListExperimentParent.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdListExperimentParent()): ProtoCmdListExperimentParent {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.id = r.string(); break;
        case 18: m.label = r.string(); break;
        case 26: m.name = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.id) w.uint32(10).string(this.id);
    if (this.label) w.uint32(18).string(this.label);
    if (this.name) w.uint32(26).string(this.name);
  }
  toObject(): ObjectForm {
    return {
      id: this.id,
      label: this.label,
      name: this.name,
    };
  }
}

export class ProtoCmdListExperimentProperty {
  static readonly typeName = 'ProtoCmdListExperimentProperty';
  private key = '';
  private value = '';
  getKey(): string { return this.key; }
  setKey(v: string): void { this.key = v; }
  getValue(): string { return this.value; }
  setValue(v: string): void { this.value = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdListExperimentProperty { return ProtoCmdListExperimentProperty.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdListExperimentProperty()): ProtoCmdListExperimentProperty {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.key = r.string(); break;
        case 18: m.value = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.key) w.uint32(10).string(this.key);
    if (this.value) w.uint32(18).string(this.value);
  }
  toObject(): ObjectForm {
    return {
      key: this.key,
      value: this.value,
    };
  }
}

export class ProtoCmdListExperiments {
  static readonly typeName = 'ProtoCmdListExperiments';
  private activeid = '';
  private experiments: ProtoCmdListExperiment[] | undefined = undefined;
  getActiveid(): string { return this.activeid; }
  setActiveid(v: string): void { this.activeid = v; }
  getExperimentsList(): ProtoCmdListExperiment[] { return (this.experiments ??= []); }
  setExperimentsList(v: ProtoCmdListExperiment[]): void { this.experiments = v; }
  addExperiments(v: ProtoCmdListExperiment): void { this.getExperimentsList().push(v); }
  clearExperimentsList(): void { this.experiments = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdListExperiments { return ProtoCmdListExperiments.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdListExperiments()): ProtoCmdListExperiments {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.activeid = r.string(); break;
        case 18: m.addExperiments(r.record(ProtoCmdListExperiment)); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.activeid) w.uint32(10).string(this.activeid);
    if (this.experiments) for (const v of this.experiments) w.record(18, v);
  }
  toObject(): ObjectForm {
    return {
      activeid: this.activeid,
      experimentsList: this.getExperimentsList().map((v) => v.toObject()),
    };
  }
}

export class ProtoCmdListProperties {
  static readonly typeName = 'ProtoCmdListProperties';
  private properties: ProtoXQPropertyResponse[] | undefined = undefined;
  getPropertiesList(): ProtoXQPropertyResponse[] { return (this.properties ??= []); }
  setPropertiesList(v: ProtoXQPropertyResponse[]): void { this.properties = v; }
  addProperties(v: ProtoXQPropertyResponse): void { this.getPropertiesList().push(v); }
  clearPropertiesList(): void { this.properties = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdListProperties { return ProtoCmdListProperties.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdListProperties()): ProtoCmdListProperties {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.addProperties(r.record(ProtoXQPropertyResponse)); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.properties) for (const v of this.properties) w.record(10, v);
  }
  toObject(): ObjectForm {
    return {
      propertiesList: this.getPropertiesList().map((v) => v.toObject()),
    };
  }
}

export class ProtoCmdListStreams {
  static readonly typeName = 'ProtoCmdListStreams';
  private streams: ProtoXQStreamResponse[] | undefined = undefined;
  getStreamsList(): ProtoXQStreamResponse[] { return (this.streams ??= []); }
  setStreamsList(v: ProtoXQStreamResponse[]): void { this.streams = v; }
  addStreams(v: ProtoXQStreamResponse): void { this.getStreamsList().push(v); }
  clearStreamsList(): void { this.streams = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdListStreams { return ProtoCmdListStreams.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdListStreams()): ProtoCmdListStreams {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.addStreams(r.record(ProtoXQStreamResponse)); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.streams) for (const v of this.streams) w.record(10, v);
  }
  toObject(): ObjectForm {
    return {
      streamsList: this.getStreamsList().map((v) => v.toObject()),
    };
  }
}

export class ProtoCmdListTickets {
  static readonly typeName = 'ProtoCmdListTickets';
  private tickets: ProtoXQTicketFileEntry[] | undefined = undefined;
  getTicketsList(): ProtoXQTicketFileEntry[] { return (this.tickets ??= []); }
  setTicketsList(v: ProtoXQTicketFileEntry[]): void { this.tickets = v; }
  addTickets(v: ProtoXQTicketFileEntry): void { this.getTicketsList().push(v); }
  clearTicketsList(): void { this.tickets = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdListTickets { return ProtoCmdListTickets.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdListTickets()): ProtoCmdListTickets {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.addTickets(r.record(ProtoXQTicketFileEntry)); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.tickets) for (const v of this.tickets) w.record(10, v);
  }
  toObject(): ObjectForm {
    return {
      ticketsList: this.getTicketsList().map((v) => v.toObject()),
    };
  }
}

export class ProtoCmdListTracked {
  static readonly typeName = 'ProtoCmdListTracked';
  private tracked: string[] | undefined = undefined;
  getTrackedList(): string[] { return (this.tracked ??= []); }
  setTrackedList(v: string[]): void { this.tracked = v; }
  addTracked(v: string): void { this.getTrackedList().push(v); }
  clearTrackedList(): void { this.tracked = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdListTracked { return ProtoCmdListTracked.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdListTracked()): ProtoCmdListTracked {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.addTracked(r.string()); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.tracked) for (const v of this.tracked) w.uint32(10).string(v);
  }
  toObject(): ObjectForm {
    return {
      trackedList: this.getTrackedList().slice(),
    };
  }
}

export class ProtoCmdListVersion {
  static readonly typeName = 'ProtoCmdListVersion';
  private date = 0;
  private hash = '';
  private message = '';
  private parent = '';
  getDate(): number { return this.date; }
  setDate(v: number): void { this.date = v; }
  getHash(): string { return this.hash; }
  setHash(v: string): void { this.hash = v; }
  getMessage(): string { return this.message; }
  setMessage(v: string): void { this.message = v; }
  getParent(): string { return this.parent; }
  setParent(v: string): void { this.parent = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdListVersion { return ProtoCmdListVersion.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdListVersion()): ProtoCmdListVersion {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 8: m.date = r.int64Number(); break;
        case 18: m.hash = r.string(); break;
        case 26: m.message = r.string(); break;
        case 34: m.parent = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.date) w.uint32(8).int64Number(this.date);
    if (this.hash) w.uint32(18).string(this.hash);
    if (this.message) w.uint32(26).string(this.message);
    if (this.parent) w.uint32(34).string(this.parent);
  }
  toObject(): ObjectForm {
    return {
      date: this.date,
      hash: this.hash,
      message: this.message,
      parent: this.parent,
    };
  }
}

export class ProtoCmdListVersions {
  static readonly typeName = 'ProtoCmdListVersions';
  private head: ProtoHead | undefined = undefined;
  private references: ProtoReference[] | undefined = undefined;
  private versions: ProtoCmdListVersion[] | undefined = undefined;
  getHead(): ProtoHead | undefined { return this.head; }
  setHead(v: ProtoHead | undefined): void { this.head = v; }
  hasHead(): boolean { return this.head !== undefined; }
  clearHead(): void { this.head = undefined; }
  getReferencesList(): ProtoReference[] { return (this.references ??= []); }
  setReferencesList(v: ProtoReference[]): void { this.references = v; }
  addReferences(v: ProtoReference): void { this.getReferencesList().push(v); }
  clearReferencesList(): void { this.references = undefined; }
  getVersionsList(): ProtoCmdListVersion[] { return (this.versions ??= []); }
  setVersionsList(v: ProtoCmdListVersion[]): void { this.versions = v; }
  addVersions(v: ProtoCmdListVersion): void { this.getVersionsList().push(v); }
  clearVersionsList(): void { this.versions = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdListVersions { return ProtoCmdListVersions.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdListVersions()): ProtoCmdListVersions {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.head = r.record(ProtoHead); break;
        case 18: m.addReferences(r.record(ProtoReference)); break;
        case 26: m.addVersions(r.record(ProtoCmdListVersion)); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.head) w.record(10, this.head);
    if (this.references) for (const v of this.references) w.record(18, v);
    if (this.versions) for (const v of this.versions) w.record(26, v);
  }
  toObject(): ObjectForm {
    return {
      head: this.head?.toObject(),
      referencesList: this.getReferencesList().map((v) => v.toObject()),
      versionsList: this.getVersionsList().map((v) => v.toObject()),
    };
  }
}

export class ProtoCmdListXQDirs {
  static readonly typeName = 'ProtoCmdListXQDirs';
  private dirs: ProtoXQWhereResponse[] | undefined = undefined;
  getDirsList(): ProtoXQWhereResponse[] { return (this.dirs ??= []); }
  setDirsList(v: ProtoXQWhereResponse[]): void { this.dirs = v; }
  addDirs(v: ProtoXQWhereResponse): void { this.getDirsList().push(v); }
  clearDirsList(): void { this.dirs = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdListXQDirs { return ProtoCmdListXQDirs.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdListXQDirs()): ProtoCmdListXQDirs {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.addDirs(r.record(ProtoXQWhereResponse)); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.dirs) for (const v of this.dirs) w.record(10, v);
  }
  toObject(): ObjectForm {
    return {
      dirsList: this.getDirsList().map((v) => v.toObject()),
    };
  }
}

export class ProtoCmdMergeStream {
  static readonly typeName = 'ProtoCmdMergeStream';
  private alreadyuptodate = false;
  private files: ProtoXQIntegrateResponse[] | undefined = undefined;
  private needsresolve = false;
  private source = '';
  private stream = '';
  private streamspecupdated = false;
  private totalfilecount = 0;
  getAlreadyuptodate(): boolean { return this.alreadyuptodate; }
  setAlreadyuptodate(v: boolean): void { this.alreadyuptodate = v; }
  getFilesList(): ProtoXQIntegrateResponse[] { return (this.files ??= []); }
  setFilesList(v: ProtoXQIntegrateResponse[]): void { this.files = v; }
  addFiles(v: ProtoXQIntegrateResponse): void { this.getFilesList().push(v); }
  clearFilesList(): void { this.files = undefined; }
  getNeedsresolve(): boolean { return this.needsresolve; }
  setNeedsresolve(v: boolean): void { this.needsresolve = v; }
  getSource(): string { return this.source; }
  setSource(v: string): void { this.source = v; }
  getStream(): string { return this.stream; }
  setStream(v: string): void { this.stream = v; }
  getStreamspecupdated(): boolean { return this.streamspecupdated; }
  setStreamspecupdated(v: boolean): void { this.streamspecupdated = v; }
  getTotalfilecount(): number { return this.totalfilecount; }
  setTotalfilecount(v: number): void { this.totalfilecount = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdMergeStream { return ProtoCmdMergeStream.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdMergeStream()): ProtoCmdMergeStream {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 8: m.alreadyuptodate = r.bool(); break;
        case 18: m.addFiles(r.record(ProtoXQIntegrateResponse)); break;
        case 24: m.needsresolve = r.bool(); break;
        case 34: m.source = r.string(); break;
        case 42: m.stream = r.string(); break;
        case 48: m.streamspecupdated = r.bool(); break;
        case 56: m.totalfilecount = r.int64Number(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.alreadyuptodate) w.uint32(8).bool(this.alreadyuptodate);
    if (this.files) for (const v of this.files) w.record(18, v);
    if (this.needsresolve) w.uint32(24).bool(this.needsresolve);
    if (this.source) w.uint32(34).string(this.source);
    if (this.stream) w.uint32(42).string(this.stream);
    if (this.streamspecupdated) w.uint32(48).bool(this.streamspecupdated);
    if (this.totalfilecount) w.uint32(56).int64Number(this.totalfilecount);
  }
  toObject(): ObjectForm {
    return {
      alreadyuptodate: this.alreadyuptodate,
      filesList: this.getFilesList().map((v) => v.toObject()),
      needsresolve: this.needsresolve,
      source: this.source,
      stream: this.stream,
      streamspecupdated: this.streamspecupdated,
      totalfilecount: this.totalfilecount,
    };
  }
}

export class ProtoCmdPrint {
  static readonly typeName = 'ProtoCmdPrint';
  private file: ProtoXQPrintResponse | undefined = undefined;
  private outputpath = '';
  getFile(): ProtoXQPrintResponse | undefined { return this.file; }
  setFile(v: ProtoXQPrintResponse | undefined): void { this.file = v; }
  hasFile(): boolean { return this.file !== undefined; }
  clearFile(): void { this.file = undefined; }
  getOutputpath(): string { return this.outputpath; }
  setOutputpath(v: string): void { this.outputpath = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdPrint { return ProtoCmdPrint.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdPrint()): ProtoCmdPrint {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.file = r.record(ProtoXQPrintResponse); break;
        case 18: m.outputpath = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.file) w.record(10, this.file);
    if (this.outputpath) w.uint32(18).string(this.outputpath);
  }
  toObject(): ObjectForm {
    return {
      file: this.file?.toObject(),
      outputpath: this.outputpath,
    };
  }
}

export class ProtoCmdProgressFileTransferCount {
  static readonly typeName = 'ProtoCmdProgressFileTransferCount';
  private currentfile = '';
  private isdeterminate = false;
  private processedfilecount = 0;
  private progress = 0;
  private totalfilecount = 0;
  getCurrentfile(): string { return this.currentfile; }
  setCurrentfile(v: string): void { this.currentfile = v; }
  getIsdeterminate(): boolean { return this.isdeterminate; }
  setIsdeterminate(v: boolean): void { this.isdeterminate = v; }
  getProcessedfilecount(): number { return this.processedfilecount; }
  setProcessedfilecount(v: number): void { this.processedfilecount = v; }
  getProgress(): number { return this.progress; }
  setProgress(v: number): void { this.progress = v; }
  getTotalfilecount(): number { return this.totalfilecount; }
  setTotalfilecount(v: number): void { this.totalfilecount = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdProgressFileTransferCount { return ProtoCmdProgressFileTransferCount.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdProgressFileTransferCount()): ProtoCmdProgressFileTransferCount {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.currentfile = r.string(); break;
        case 16: m.isdeterminate = r.bool(); break;
        case 24: m.processedfilecount = r.int64Number(); break;
        case 37: m.progress = r.float(); break;
        case 40: m.totalfilecount = r.int64Number(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.currentfile) w.uint32(10).string(this.currentfile);
    if (this.isdeterminate) w.uint32(16).bool(this.isdeterminate);
    if (this.processedfilecount) w.uint32(24).int64Number(this.processedfilecount);
    if (this.progress) w.uint32(37).float(this.progress);
    if (this.totalfilecount) w.uint32(40).int64Number(this.totalfilecount);
  }
  toObject(): ObjectForm {
    return {
      currentfile: this.currentfile,
      isdeterminate: this.isdeterminate,
      processedfilecount: this.processedfilecount,
      progress: this.progress,
      totalfilecount: this.totalfilecount,
    };
  }
}

export class ProtoCmdProgressFileTransferSize {
  static readonly typeName = 'ProtoCmdProgressFileTransferSize';
  private currentfile = '';
  private currentfileposition = 0;
  private currentfilesize = 0;
  private isdeterminate = false;
  private progress = 0;
  private totalsize = 0;
  getCurrentfile(): string { return this.currentfile; }
  setCurrentfile(v: string): void { this.currentfile = v; }
  getCurrentfileposition(): number { return this.currentfileposition; }
  setCurrentfileposition(v: number): void { this.currentfileposition = v; }
  getCurrentfilesize(): number { return this.currentfilesize; }
  setCurrentfilesize(v: number): void { this.currentfilesize = v; }
  getIsdeterminate(): boolean { return this.isdeterminate; }
  setIsdeterminate(v: boolean): void { this.isdeterminate = v; }
  getProgress(): number { return this.progress; }
  setProgress(v: number): void { this.progress = v; }
  getTotalsize(): number { return this.totalsize; }
  setTotalsize(v: number): void { this.totalsize = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdProgressFileTransferSize { return ProtoCmdProgressFileTransferSize.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdProgressFileTransferSize()): ProtoCmdProgressFileTransferSize {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.currentfile = r.string(); break;
        case 16: m.currentfileposition = r.int64Number(); break;
        case 24: m.currentfilesize = r.int64Number(); break;
        case 32: m.isdeterminate = r.bool(); break;
        case 45: m.progress = r.float(); break;
        case 48: m.totalsize = r.int64Number(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.currentfile) w.uint32(10).string(this.currentfile);
    if (this.currentfileposition) w.uint32(16).int64Number(this.currentfileposition);
    if (this.currentfilesize) w.uint32(24).int64Number(this.currentfilesize);
    if (this.isdeterminate) w.uint32(32).bool(this.isdeterminate);
    if (this.progress) w.uint32(45).float(this.progress);
    if (this.totalsize) w.uint32(48).int64Number(this.totalsize);
  }
  toObject(): ObjectForm {
    return {
      currentfile: this.currentfile,
      currentfileposition: this.currentfileposition,
      currentfilesize: this.currentfilesize,
      isdeterminate: this.isdeterminate,
      progress: this.progress,
      totalsize: this.totalsize,
    };
  }
}

export class ProtoCmdPruneCache {
  static readonly typeName = 'ProtoCmdPruneCache';
  private areas: ProtoStorageArea[] | undefined = undefined;
  private bytesreclaimed = 0;
  private waspreview = false;
  getAreasList(): ProtoStorageArea[] { return (this.areas ??= []); }
  setAreasList(v: ProtoStorageArea[]): void { this.areas = v; }
  addAreas(v: ProtoStorageArea): void { this.getAreasList().push(v); }
  clearAreasList(): void { this.areas = undefined; }
  getBytesreclaimed(): number { return this.bytesreclaimed; }
  setBytesreclaimed(v: number): void { this.bytesreclaimed = v; }
  getWaspreview(): boolean { return this.waspreview; }
  setWaspreview(v: boolean): void { this.waspreview = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdPruneCache { return ProtoCmdPruneCache.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdPruneCache()): ProtoCmdPruneCache {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.addAreas(r.record(ProtoStorageArea)); break;
        case 16: m.bytesreclaimed = r.int64Number(); break;
        case 24: m.waspreview = r.bool(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.areas) for (const v of this.areas) w.record(10, v);
    if (this.bytesreclaimed) w.uint32(16).int64Number(this.bytesreclaimed);
    if (this.waspreview) w.uint32(24).bool(this.waspreview);
  }
  toObject(): ObjectForm {
    return {
      areasList: this.getAreasList().map((v) => v.toObject()),
      bytesreclaimed: this.bytesreclaimed,
      waspreview: this.waspreview,
    };
  }
}

export class ProtoCmdPruneStages {
  static readonly typeName = 'ProtoCmdPruneStages';
  private areas: ProtoStorageArea[] | undefined = undefined;
  private bytesreclaimed = 0;
  private waspreview = false;
  getAreasList(): ProtoStorageArea[] { return (this.areas ??= []); }
  setAreasList(v: ProtoStorageArea[]): void { this.areas = v; }
  addAreas(v: ProtoStorageArea): void { this.getAreasList().push(v); }
  clearAreasList(): void { this.areas = undefined; }
  getBytesreclaimed(): number { return this.bytesreclaimed; }
  setBytesreclaimed(v: number): void { this.bytesreclaimed = v; }
  getWaspreview(): boolean { return this.waspreview; }
  setWaspreview(v: boolean): void { this.waspreview = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdPruneStages { return ProtoCmdPruneStages.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdPruneStages()): ProtoCmdPruneStages {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.addAreas(r.record(ProtoStorageArea)); break;
        case 16: m.bytesreclaimed = r.int64Number(); break;
        case 24: m.waspreview = r.bool(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.areas) for (const v of this.areas) w.record(10, v);
    if (this.bytesreclaimed) w.uint32(16).int64Number(this.bytesreclaimed);
    if (this.waspreview) w.uint32(24).bool(this.waspreview);
  }
  toObject(): ObjectForm {
    return {
      areasList: this.getAreasList().map((v) => v.toObject()),
      bytesreclaimed: this.bytesreclaimed,
      waspreview: this.waspreview,
    };
  }
}

export class ProtoCmdPruneUnreferenced {
  static readonly typeName = 'ProtoCmdPruneUnreferenced';
  private areas: ProtoStorageArea[] | undefined = undefined;
  private bytesreclaimed = 0;
  private removedexchanges: ProtoVersionExchange[] | undefined = undefined;
  private removedobjects: string[] | undefined = undefined;
  private removedversions: string[] | undefined = undefined;
  private unrecognizedobjects: ProtoUnrecognizedObject[] | undefined = undefined;
  private waspreview = false;
  getAreasList(): ProtoStorageArea[] { return (this.areas ??= []); }
  setAreasList(v: ProtoStorageArea[]): void { this.areas = v; }
  addAreas(v: ProtoStorageArea): void { this.getAreasList().push(v); }
  clearAreasList(): void { this.areas = undefined; }
  getBytesreclaimed(): number { return this.bytesreclaimed; }
  setBytesreclaimed(v: number): void { this.bytesreclaimed = v; }
  getRemovedexchangesList(): ProtoVersionExchange[] { return (this.removedexchanges ??= []); }
  setRemovedexchangesList(v: ProtoVersionExchange[]): void { this.removedexchanges = v; }
  addRemovedexchanges(v: ProtoVersionExchange): void { this.getRemovedexchangesList().push(v); }
  clearRemovedexchangesList(): void { this.removedexchanges = undefined; }
  getRemovedobjectsList(): string[] { return (this.removedobjects ??= []); }
  setRemovedobjectsList(v: string[]): void { this.removedobjects = v; }
  addRemovedobjects(v: string): void { this.getRemovedobjectsList().push(v); }
  clearRemovedobjectsList(): void { this.removedobjects = undefined; }
  getRemovedversionsList(): string[] { return (this.removedversions ??= []); }
  setRemovedversionsList(v: string[]): void { this.removedversions = v; }
  addRemovedversions(v: string): void { this.getRemovedversionsList().push(v); }
  clearRemovedversionsList(): void { this.removedversions = undefined; }
  getUnrecognizedobjectsList(): ProtoUnrecognizedObject[] { return (this.unrecognizedobjects ??= []); }
  setUnrecognizedobjectsList(v: ProtoUnrecognizedObject[]): void { this.unrecognizedobjects = v; }
  addUnrecognizedobjects(v: ProtoUnrecognizedObject): void { this.getUnrecognizedobjectsList().push(v); }
  clearUnrecognizedobjectsList(): void { this.unrecognizedobjects = undefined; }
  getWaspreview(): boolean { return this.waspreview; }
  setWaspreview(v: boolean): void { this.waspreview = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdPruneUnreferenced { return ProtoCmdPruneUnreferenced.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdPruneUnreferenced()): ProtoCmdPruneUnreferenced {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.addAreas(r.record(ProtoStorageArea)); break;
        case 16: m.bytesreclaimed = r.int64Number(); break;
        case 26: m.addRemovedexchanges(r.record(ProtoVersionExchange)); break;
        case 34: m.addRemovedobjects(r.string()); break;
        case 42: m.addRemovedversions(r.string()); break;
        case 50: m.addUnrecognizedobjects(r.record(ProtoUnrecognizedObject)); break;
        case 56: m.waspreview = r.bool(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.areas) for (const v of this.areas) w.record(10, v);
    if (this.bytesreclaimed) w.uint32(16).int64Number(this.bytesreclaimed);
    if (this.removedexchanges) for (const v of this.removedexchanges) w.record(26, v);
    if (this.removedobjects) for (const v of this.removedobjects) w.uint32(34).string(v);
    if (this.removedversions) for (const v of this.removedversions) w.uint32(42).string(v);
    if (this.unrecognizedobjects) for (const v of this.unrecognizedobjects) w.record(50, v);
    if (this.waspreview) w.uint32(56).bool(this.waspreview);
  }
  toObject(): ObjectForm {
    return {
      areasList: this.getAreasList().map((v) => v.toObject()),
      bytesreclaimed: this.bytesreclaimed,
      removedexchangesList: this.getRemovedexchangesList().map((v) => v.toObject()),
      removedobjectsList: this.getRemovedobjectsList().slice(),
      removedversionsList: this.getRemovedversionsList().slice(),
      unrecognizedobjectsList: this.getUnrecognizedobjectsList().map((v) => v.toObject()),
      waspreview: this.waspreview,
    };
  }
}

export class ProtoCmdReconcileAttributes {
  static readonly typeName = 'ProtoCmdReconcileAttributes';
  private attributes: string[] | undefined = undefined;
  private skipped: string[] | undefined = undefined;
  private stamped: string[] | undefined = undefined;
  private version = '';
  getAttributesList(): string[] { return (this.attributes ??= []); }
  setAttributesList(v: string[]): void { this.attributes = v; }
  addAttributes(v: string): void { this.getAttributesList().push(v); }
  clearAttributesList(): void { this.attributes = undefined; }
  getSkippedList(): string[] { return (this.skipped ??= []); }
  setSkippedList(v: string[]): void { this.skipped = v; }
  addSkipped(v: string): void { this.getSkippedList().push(v); }
  clearSkippedList(): void { this.skipped = undefined; }
  getStampedList(): string[] { return (this.stamped ??= []); }
  setStampedList(v: string[]): void { this.stamped = v; }
  addStamped(v: string): void { this.getStampedList().push(v); }
  clearStampedList(): void { this.stamped = undefined; }
  getVersion(): string { return this.version; }
  setVersion(v: string): void { this.version = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdReconcileAttributes { return ProtoCmdReconcileAttributes.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdReconcileAttributes()): ProtoCmdReconcileAttributes {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.addAttributes(r.string()); break;
        case 18: m.addSkipped(r.string()); break;
        case 26: m.addStamped(r.string()); break;
        case 34: m.version = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.attributes) for (const v of this.attributes) w.uint32(10).string(v);
    if (this.skipped) for (const v of this.skipped) w.uint32(18).string(v);
    if (this.stamped) for (const v of this.stamped) w.uint32(26).string(v);
    if (this.version) w.uint32(34).string(this.version);
  }
  toObject(): ObjectForm {
    return {
      attributesList: this.getAttributesList().slice(),
      skippedList: this.getSkippedList().slice(),
      stampedList: this.getStampedList().slice(),
      version: this.version,
    };
  }
}

export class ProtoCmdReconcileFiles {
  static readonly typeName = 'ProtoCmdReconcileFiles';
  private entries: ProtoXQFileResponse[] | undefined = undefined;
  private skipped: ProtoSkippedFileResponse[] | undefined = undefined;
  getEntriesList(): ProtoXQFileResponse[] { return (this.entries ??= []); }
  setEntriesList(v: ProtoXQFileResponse[]): void { this.entries = v; }
  addEntries(v: ProtoXQFileResponse): void { this.getEntriesList().push(v); }
  clearEntriesList(): void { this.entries = undefined; }
  getSkippedList(): ProtoSkippedFileResponse[] { return (this.skipped ??= []); }
  setSkippedList(v: ProtoSkippedFileResponse[]): void { this.skipped = v; }
  addSkipped(v: ProtoSkippedFileResponse): void { this.getSkippedList().push(v); }
  clearSkippedList(): void { this.skipped = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdReconcileFiles { return ProtoCmdReconcileFiles.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdReconcileFiles()): ProtoCmdReconcileFiles {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.addEntries(r.record(ProtoXQFileResponse)); break;
        case 18: m.addSkipped(r.record(ProtoSkippedFileResponse)); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.entries) for (const v of this.entries) w.record(10, v);
    if (this.skipped) for (const v of this.skipped) w.record(18, v);
  }
  toObject(): ObjectForm {
    return {
      entriesList: this.getEntriesList().map((v) => v.toObject()),
      skippedList: this.getSkippedList().map((v) => v.toObject()),
    };
  }
}

export class ProtoCmdReconcileVersion {
  static readonly typeName = 'ProtoCmdReconcileVersion';
  private detectedadd: string[] | undefined = undefined;
  private detecteddelete: string[] | undefined = undefined;
  private detectededit: string[] | undefined = undefined;
  private detectedrename: ProtoRename[] | undefined = undefined;
  private reconciled: ProtoXQFileResponse[] | undefined = undefined;
  getDetectedaddList(): string[] { return (this.detectedadd ??= []); }
  setDetectedaddList(v: string[]): void { this.detectedadd = v; }
  addDetectedadd(v: string): void { this.getDetectedaddList().push(v); }
  clearDetectedaddList(): void { this.detectedadd = undefined; }
  getDetecteddeleteList(): string[] { return (this.detecteddelete ??= []); }
  setDetecteddeleteList(v: string[]): void { this.detecteddelete = v; }
  addDetecteddelete(v: string): void { this.getDetecteddeleteList().push(v); }
  clearDetecteddeleteList(): void { this.detecteddelete = undefined; }
  getDetectededitList(): string[] { return (this.detectededit ??= []); }
  setDetectededitList(v: string[]): void { this.detectededit = v; }
  addDetectededit(v: string): void { this.getDetectededitList().push(v); }
  clearDetectededitList(): void { this.detectededit = undefined; }
  getDetectedrenameList(): ProtoRename[] { return (this.detectedrename ??= []); }
  setDetectedrenameList(v: ProtoRename[]): void { this.detectedrename = v; }
  addDetectedrename(v: ProtoRename): void { this.getDetectedrenameList().push(v); }
  clearDetectedrenameList(): void { this.detectedrename = undefined; }
  getReconciledList(): ProtoXQFileResponse[] { return (this.reconciled ??= []); }
  setReconciledList(v: ProtoXQFileResponse[]): void { this.reconciled = v; }
  addReconciled(v: ProtoXQFileResponse): void { this.getReconciledList().push(v); }
  clearReconciledList(): void { this.reconciled = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdReconcileVersion { return ProtoCmdReconcileVersion.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdReconcileVersion()): ProtoCmdReconcileVersion {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.addDetectedadd(r.string()); break;
        case 18: m.addDetecteddelete(r.string()); break;
        case 26: m.addDetectededit(r.string()); break;
        case 34: m.addDetectedrename(r.record(ProtoRename)); break;
        case 42: m.addReconciled(r.record(ProtoXQFileResponse)); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.detectedadd) for (const v of this.detectedadd) w.uint32(10).string(v);
    if (this.detecteddelete) for (const v of this.detecteddelete) w.uint32(18).string(v);
    if (this.detectededit) for (const v of this.detectededit) w.uint32(26).string(v);
    if (this.detectedrename) for (const v of this.detectedrename) w.record(34, v);
    if (this.reconciled) for (const v of this.reconciled) w.record(42, v);
  }
  toObject(): ObjectForm {
    return {
      detectedaddList: this.getDetectedaddList().slice(),
      detecteddeleteList: this.getDetecteddeleteList().slice(),
      detectededitList: this.getDetectededitList().slice(),
      detectedrenameList: this.getDetectedrenameList().map((v) => v.toObject()),
      reconciledList: this.getReconciledList().map((v) => v.toObject()),
    };
  }
}

export class ProtoCmdRelease {
  static readonly typeName = 'ProtoCmdRelease';
  private closed: ProtoXQRevertResponse[] | undefined = undefined;
  private skipped: ProtoSkippedFileResponse[] | undefined = undefined;
  getClosedList(): ProtoXQRevertResponse[] { return (this.closed ??= []); }
  setClosedList(v: ProtoXQRevertResponse[]): void { this.closed = v; }
  addClosed(v: ProtoXQRevertResponse): void { this.getClosedList().push(v); }
  clearClosedList(): void { this.closed = undefined; }
  getSkippedList(): ProtoSkippedFileResponse[] { return (this.skipped ??= []); }
  setSkippedList(v: ProtoSkippedFileResponse[]): void { this.skipped = v; }
  addSkipped(v: ProtoSkippedFileResponse): void { this.getSkippedList().push(v); }
  clearSkippedList(): void { this.skipped = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdRelease { return ProtoCmdRelease.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdRelease()): ProtoCmdRelease {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.addClosed(r.record(ProtoXQRevertResponse)); break;
        case 18: m.addSkipped(r.record(ProtoSkippedFileResponse)); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.closed) for (const v of this.closed) w.record(10, v);
    if (this.skipped) for (const v of this.skipped) w.record(18, v);
  }
  toObject(): ObjectForm {
    return {
      closedList: this.getClosedList().map((v) => v.toObject()),
      skippedList: this.getSkippedList().map((v) => v.toObject()),
    };
  }
}

export class ProtoCmdRemoveLock {
  static readonly typeName = 'ProtoCmdRemoveLock';
  private skipped: ProtoSkippedFileResponse[] | undefined = undefined;
  private unlocked: ProtoXQLockResponse[] | undefined = undefined;
  getSkippedList(): ProtoSkippedFileResponse[] { return (this.skipped ??= []); }
  setSkippedList(v: ProtoSkippedFileResponse[]): void { this.skipped = v; }
  addSkipped(v: ProtoSkippedFileResponse): void { this.getSkippedList().push(v); }
  clearSkippedList(): void { this.skipped = undefined; }
  getUnlockedList(): ProtoXQLockResponse[] { return (this.unlocked ??= []); }
  setUnlockedList(v: ProtoXQLockResponse[]): void { this.unlocked = v; }
  addUnlocked(v: ProtoXQLockResponse): void { this.getUnlockedList().push(v); }
  clearUnlockedList(): void { this.unlocked = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdRemoveLock { return ProtoCmdRemoveLock.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdRemoveLock()): ProtoCmdRemoveLock {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.addSkipped(r.record(ProtoSkippedFileResponse)); break;
        case 18: m.addUnlocked(r.record(ProtoXQLockResponse)); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.skipped) for (const v of this.skipped) w.record(10, v);
    if (this.unlocked) for (const v of this.unlocked) w.record(18, v);
  }
  toObject(): ObjectForm {
    return {
      skippedList: this.getSkippedList().map((v) => v.toObject()),
      unlockedList: this.getUnlockedList().map((v) => v.toObject()),
    };
  }
}

export class ProtoCmdRemoveReadonly {
  static readonly typeName = 'ProtoCmdRemoveReadonly';
  private handledfiles: string[] | undefined = undefined;
  getHandledfilesList(): string[] { return (this.handledfiles ??= []); }
  setHandledfilesList(v: string[]): void { this.handledfiles = v; }
  addHandledfiles(v: string): void { this.getHandledfilesList().push(v); }
  clearHandledfilesList(): void { this.handledfiles = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdRemoveReadonly { return ProtoCmdRemoveReadonly.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdRemoveReadonly()): ProtoCmdRemoveReadonly {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.addHandledfiles(r.string()); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.handledfiles) for (const v of this.handledfiles) w.uint32(10).string(v);
  }
  toObject(): ObjectForm {
    return {
      handledfilesList: this.getHandledfilesList().slice(),
    };
  }
}

export class ProtoCmdRepoConflict {
  static readonly typeName = 'ProtoCmdRepoConflict';
  private conflicts: ProtoCmdVersionConflict[] | undefined = undefined;
  private data: ProtoConflictData | undefined = undefined;
  getConflictsList(): ProtoCmdVersionConflict[] { return (this.conflicts ??= []); }
  setConflictsList(v: ProtoCmdVersionConflict[]): void { this.conflicts = v; }
  addConflicts(v: ProtoCmdVersionConflict): void { this.getConflictsList().push(v); }
  clearConflictsList(): void { this.conflicts = undefined; }
  getData(): ProtoConflictData | undefined { return this.data; }
  setData(v: ProtoConflictData | undefined): void { this.data = v; }
  hasData(): boolean { return this.data !== undefined; }
  clearData(): void { this.data = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdRepoConflict { return ProtoCmdRepoConflict.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdRepoConflict()): ProtoCmdRepoConflict {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.addConflicts(r.record(ProtoCmdVersionConflict)); break;
        case 18: m.data = r.record(ProtoConflictData); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.conflicts) for (const v of this.conflicts) w.record(10, v);
    if (this.data) w.record(18, this.data);
  }
  toObject(): ObjectForm {
    return {
      conflictsList: this.getConflictsList().map((v) => v.toObject()),
      data: this.data?.toObject(),
    };
  }
}

export class ProtoCmdReset {
  static readonly typeName = 'ProtoCmdReset';
  private areas: ProtoStorageArea[] | undefined = undefined;
  private bytesfreed = 0;
  private experimentsdestroyed = 0;
  private info: ProtoInfo | undefined = undefined;
  private syncprovenancecleared = false;
  private versionsdestroyed = 0;
  private waspreview = false;
  getAreasList(): ProtoStorageArea[] { return (this.areas ??= []); }
  setAreasList(v: ProtoStorageArea[]): void { this.areas = v; }
  addAreas(v: ProtoStorageArea): void { this.getAreasList().push(v); }
  clearAreasList(): void { this.areas = undefined; }
  getBytesfreed(): number { return this.bytesfreed; }
  setBytesfreed(v: number): void { this.bytesfreed = v; }
  getExperimentsdestroyed(): number { return this.experimentsdestroyed; }
  setExperimentsdestroyed(v: number): void { this.experimentsdestroyed = v; }
  getInfo(): ProtoInfo | undefined { return this.info; }
  setInfo(v: ProtoInfo | undefined): void { this.info = v; }
  hasInfo(): boolean { return this.info !== undefined; }
  clearInfo(): void { this.info = undefined; }
  getSyncprovenancecleared(): boolean { return this.syncprovenancecleared; }
  setSyncprovenancecleared(v: boolean): void { this.syncprovenancecleared = v; }
  getVersionsdestroyed(): number { return this.versionsdestroyed; }
  setVersionsdestroyed(v: number): void { this.versionsdestroyed = v; }
  getWaspreview(): boolean { return this.waspreview; }
  setWaspreview(v: boolean): void { this.waspreview = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdReset { return ProtoCmdReset.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdReset()): ProtoCmdReset {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.addAreas(r.record(ProtoStorageArea)); break;
        case 16: m.bytesfreed = r.int64Number(); break;
        case 24: m.experimentsdestroyed = r.int64Number(); break;
        case 34: m.info = r.record(ProtoInfo); break;
        case 40: m.syncprovenancecleared = r.bool(); break;
        case 48: m.versionsdestroyed = r.int64Number(); break;
        case 56: m.waspreview = r.bool(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.areas) for (const v of this.areas) w.record(10, v);
    if (this.bytesfreed) w.uint32(16).int64Number(this.bytesfreed);
    if (this.experimentsdestroyed) w.uint32(24).int64Number(this.experimentsdestroyed);
    if (this.info) w.record(34, this.info);
    if (this.syncprovenancecleared) w.uint32(40).bool(this.syncprovenancecleared);
    if (this.versionsdestroyed) w.uint32(48).int64Number(this.versionsdestroyed);
    if (this.waspreview) w.uint32(56).bool(this.waspreview);
  }
  toObject(): ObjectForm {
    return {
      areasList: this.getAreasList().map((v) => v.toObject()),
      bytesfreed: this.bytesfreed,
      experimentsdestroyed: this.experimentsdestroyed,
      info: this.info?.toObject(),
      syncprovenancecleared: this.syncprovenancecleared,
      versionsdestroyed: this.versionsdestroyed,
      waspreview: this.waspreview,
    };
  }
}

export class ProtoCmdResolveXQ {
  static readonly typeName = 'ProtoCmdResolveXQ';
  private resolvedfiles: ProtoXQResolveResponse[] | undefined = undefined;
  private skippedfiles: string[] | undefined = undefined;
  getResolvedfilesList(): ProtoXQResolveResponse[] { return (this.resolvedfiles ??= []); }
  setResolvedfilesList(v: ProtoXQResolveResponse[]): void { this.resolvedfiles = v; }
  addResolvedfiles(v: ProtoXQResolveResponse): void { this.getResolvedfilesList().push(v); }
  clearResolvedfilesList(): void { this.resolvedfiles = undefined; }
  getSkippedfilesList(): string[] { return (this.skippedfiles ??= []); }
  setSkippedfilesList(v: string[]): void { this.skippedfiles = v; }
  addSkippedfiles(v: string): void { this.getSkippedfilesList().push(v); }
  clearSkippedfilesList(): void { this.skippedfiles = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdResolveXQ { return ProtoCmdResolveXQ.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdResolveXQ()): ProtoCmdResolveXQ {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.addResolvedfiles(r.record(ProtoXQResolveResponse)); break;
        case 18: m.addSkippedfiles(r.string()); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.resolvedfiles) for (const v of this.resolvedfiles) w.record(10, v);
    if (this.skippedfiles) for (const v of this.skippedfiles) w.uint32(18).string(v);
  }
  toObject(): ObjectForm {
    return {
      resolvedfilesList: this.getResolvedfilesList().map((v) => v.toObject()),
      skippedfilesList: this.getSkippedfilesList().slice(),
    };
  }
}

export class ProtoCmdRestoreItem {
  static readonly typeName = 'ProtoCmdRestoreItem';
  private restoreditems: Map<string, ProtoVersionItem> | undefined = undefined;
  getRestoreditemsMap(): Map<string, ProtoVersionItem> { return (this.restoreditems ??= new Map()); }
  clearRestoreditemsMap(): void { this.restoreditems = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdRestoreItem { return ProtoCmdRestoreItem.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdRestoreItem()): ProtoCmdRestoreItem {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: r.recordEntry(m.getRestoreditemsMap(), ProtoVersionItem); break;
        default: r.skipField(tag);
      }
    }
    if (m.restoreditems) m.restoreditems = inKeyOrder(m.restoreditems);
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.restoreditems) w.recordMap(10, this.restoreditems);
  }
  toObject(): ObjectForm {
    return {
      restoreditemsMap: Array.from(inKeyOrder(this.getRestoreditemsMap()), ([k, v]) => [k, v.toObject()]),
    };
  }
}

export class ProtoCmdRestoreVersion {
  static readonly typeName = 'ProtoCmdRestoreVersion';
  private change = '';
  private flushed = false;
  private ops: Map<string, ProtoRestoreVersionResult> | undefined = undefined;
  getChange(): string { return this.change; }
  setChange(v: string): void { this.change = v; }
  getFlushed(): boolean { return this.flushed; }
  setFlushed(v: boolean): void { this.flushed = v; }
  getOpsMap(): Map<string, ProtoRestoreVersionResult> { return (this.ops ??= new Map()); }
  clearOpsMap(): void { this.ops = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdRestoreVersion { return ProtoCmdRestoreVersion.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdRestoreVersion()): ProtoCmdRestoreVersion {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.change = r.string(); break;
        case 16: m.flushed = r.bool(); break;
        case 26: r.recordEntry(m.getOpsMap(), ProtoRestoreVersionResult); break;
        default: r.skipField(tag);
      }
    }
    if (m.ops) m.ops = inKeyOrder(m.ops);
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.change) w.uint32(10).string(this.change);
    if (this.flushed) w.uint32(16).bool(this.flushed);
    if (this.ops) w.recordMap(26, this.ops);
  }
  toObject(): ObjectForm {
    return {
      change: this.change,
      flushed: this.flushed,
      opsMap: Array.from(inKeyOrder(this.getOpsMap()), ([k, v]) => [k, v.toObject()]),
    };
  }
}

export class ProtoCmdShelveChangelist {
  static readonly typeName = 'ProtoCmdShelveChangelist';
  private changelist = '';
  private files: ProtoXQChangeFileResponse[] | undefined = undefined;
  getChangelist(): string { return this.changelist; }
  setChangelist(v: string): void { this.changelist = v; }
  getFilesList(): ProtoXQChangeFileResponse[] { return (this.files ??= []); }
  setFilesList(v: ProtoXQChangeFileResponse[]): void { this.files = v; }
  addFiles(v: ProtoXQChangeFileResponse): void { this.getFilesList().push(v); }
  clearFilesList(): void { this.files = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdShelveChangelist { return ProtoCmdShelveChangelist.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdShelveChangelist()): ProtoCmdShelveChangelist {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.changelist = r.string(); break;
        case 18: m.addFiles(r.record(ProtoXQChangeFileResponse)); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.changelist) w.uint32(10).string(this.changelist);
    if (this.files) for (const v of this.files) w.record(18, v);
  }
  toObject(): ObjectForm {
    return {
      changelist: this.changelist,
      filesList: this.getFilesList().map((v) => v.toObject()),
    };
  }
}

export class ProtoCmdSquashVersion {
  static readonly typeName = 'ProtoCmdSquashVersion';
  private createbaseexchange = false;
  private removeresult: ProtoRemoveResult | undefined = undefined;
  private restored = false;
  getCreatebaseexchange(): boolean { return this.createbaseexchange; }
  setCreatebaseexchange(v: boolean): void { this.createbaseexchange = v; }
  getRemoveresult(): ProtoRemoveResult | undefined { return this.removeresult; }
  setRemoveresult(v: ProtoRemoveResult | undefined): void { this.removeresult = v; }
  hasRemoveresult(): boolean { return this.removeresult !== undefined; }
  clearRemoveresult(): void { this.removeresult = undefined; }
  getRestored(): boolean { return this.restored; }
  setRestored(v: boolean): void { this.restored = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdSquashVersion { return ProtoCmdSquashVersion.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdSquashVersion()): ProtoCmdSquashVersion {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 8: m.createbaseexchange = r.bool(); break;
        case 18: m.removeresult = r.record(ProtoRemoveResult); break;
        case 24: m.restored = r.bool(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.createbaseexchange) w.uint32(8).bool(this.createbaseexchange);
    if (this.removeresult) w.record(18, this.removeresult);
    if (this.restored) w.uint32(24).bool(this.restored);
  }
  toObject(): ObjectForm {
    return {
      createbaseexchange: this.createbaseexchange,
      removeresult: this.removeresult?.toObject(),
      restored: this.restored,
    };
  }
}

export class ProtoCmdStage {
  static readonly typeName = 'ProtoCmdStage';
  private items: Map<string, ProtoStatusItem> | undefined = undefined;
  getItemsMap(): Map<string, ProtoStatusItem> { return (this.items ??= new Map()); }
  clearItemsMap(): void { this.items = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdStage { return ProtoCmdStage.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdStage()): ProtoCmdStage {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: r.recordEntry(m.getItemsMap(), ProtoStatusItem); break;
        default: r.skipField(tag);
      }
    }
    if (m.items) m.items = inKeyOrder(m.items);
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.items) w.recordMap(10, this.items);
  }
  toObject(): ObjectForm {
    return {
      itemsMap: Array.from(inKeyOrder(this.getItemsMap()), ([k, v]) => [k, v.toObject()]),
    };
  }
}

export class ProtoCmdStatus {
  static readonly typeName = 'ProtoCmdStatus';
  private statuses: Map<string, ProtoStatusItem> | undefined = undefined;
  getStatusesMap(): Map<string, ProtoStatusItem> { return (this.statuses ??= new Map()); }
  clearStatusesMap(): void { this.statuses = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdStatus { return ProtoCmdStatus.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdStatus()): ProtoCmdStatus {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: r.recordEntry(m.getStatusesMap(), ProtoStatusItem); break;
        default: r.skipField(tag);
      }
    }
    if (m.statuses) m.statuses = inKeyOrder(m.statuses);
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.statuses) w.recordMap(10, this.statuses);
  }
  toObject(): ObjectForm {
    return {
      statusesMap: Array.from(inKeyOrder(this.getStatusesMap()), ([k, v]) => [k, v.toObject()]),
    };
  }
}

export class ProtoCmdSubmitChangelist {
  static readonly typeName = 'ProtoCmdSubmitChangelist';
  private activeversion = '';
  private removeresult: ProtoRemoveResult | undefined = undefined;
  private submission: ProtoOrvikSubmitChangelist | undefined = undefined;
  getActiveversion(): string { return this.activeversion; }
  setActiveversion(v: string): void { this.activeversion = v; }
  getRemoveresult(): ProtoRemoveResult | undefined { return this.removeresult; }
  setRemoveresult(v: ProtoRemoveResult | undefined): void { this.removeresult = v; }
  hasRemoveresult(): boolean { return this.removeresult !== undefined; }
  clearRemoveresult(): void { this.removeresult = undefined; }
  getSubmission(): ProtoOrvikSubmitChangelist | undefined { return this.submission; }
  setSubmission(v: ProtoOrvikSubmitChangelist | undefined): void { this.submission = v; }
  hasSubmission(): boolean { return this.submission !== undefined; }
  clearSubmission(): void { this.submission = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdSubmitChangelist { return ProtoCmdSubmitChangelist.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdSubmitChangelist()): ProtoCmdSubmitChangelist {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.activeversion = r.string(); break;
        case 18: m.removeresult = r.record(ProtoRemoveResult); break;
        case 26: m.submission = r.record(ProtoOrvikSubmitChangelist); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.activeversion) w.uint32(10).string(this.activeversion);
    if (this.removeresult) w.record(18, this.removeresult);
    if (this.submission) w.record(26, this.submission);
  }
  toObject(): ObjectForm {
    return {
      activeversion: this.activeversion,
      removeresult: this.removeresult?.toObject(),
      submission: this.submission?.toObject(),
    };
  }
}

export class ProtoCmdSwitchStream {
  static readonly typeName = 'ProtoCmdSwitchStream';
  private alreadyonstream = false;
  private stream = '';
  getAlreadyonstream(): boolean { return this.alreadyonstream; }
  setAlreadyonstream(v: boolean): void { this.alreadyonstream = v; }
  getStream(): string { return this.stream; }
  setStream(v: string): void { this.stream = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdSwitchStream { return ProtoCmdSwitchStream.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdSwitchStream()): ProtoCmdSwitchStream {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 8: m.alreadyonstream = r.bool(); break;
        case 18: m.stream = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.alreadyonstream) w.uint32(8).bool(this.alreadyonstream);
    if (this.stream) w.uint32(18).string(this.stream);
  }
  toObject(): ObjectForm {
    return {
      alreadyonstream: this.alreadyonstream,
      stream: this.stream,
    };
  }
}

export class ProtoCmdSync {
  static readonly typeName = 'ProtoCmdSync';
  private change = '';
  private description = '';
  private files: ProtoXQSyncFileResponse[] | undefined = undefined;
  private haschanges = false;
  private hash = '';
  private rebasedroot = false;
  private restoredfromlocal = false;
  private totalfilecount = '';
  private totalfilesize = '';
  getChange(): string { return this.change; }
  setChange(v: string): void { this.change = v; }
  getDescription(): string { return this.description; }
  setDescription(v: string): void { this.description = v; }
  getFilesList(): ProtoXQSyncFileResponse[] { return (this.files ??= []); }
  setFilesList(v: ProtoXQSyncFileResponse[]): void { this.files = v; }
  addFiles(v: ProtoXQSyncFileResponse): void { this.getFilesList().push(v); }
  clearFilesList(): void { this.files = undefined; }
  getHaschanges(): boolean { return this.haschanges; }
  setHaschanges(v: boolean): void { this.haschanges = v; }
  getHash(): string { return this.hash; }
  setHash(v: string): void { this.hash = v; }
  getRebasedroot(): boolean { return this.rebasedroot; }
  setRebasedroot(v: boolean): void { this.rebasedroot = v; }
  getRestoredfromlocal(): boolean { return this.restoredfromlocal; }
  setRestoredfromlocal(v: boolean): void { this.restoredfromlocal = v; }
  getTotalfilecount(): string { return this.totalfilecount; }
  setTotalfilecount(v: string): void { this.totalfilecount = v; }
  getTotalfilesize(): string { return this.totalfilesize; }
  setTotalfilesize(v: string): void { this.totalfilesize = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdSync { return ProtoCmdSync.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdSync()): ProtoCmdSync {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.change = r.string(); break;
        case 18: m.description = r.string(); break;
        case 26: m.addFiles(r.record(ProtoXQSyncFileResponse)); break;
        case 32: m.haschanges = r.bool(); break;
        case 42: m.hash = r.string(); break;
        case 48: m.rebasedroot = r.bool(); break;
        case 56: m.restoredfromlocal = r.bool(); break;
        case 66: m.totalfilecount = r.string(); break;
        case 74: m.totalfilesize = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.change) w.uint32(10).string(this.change);
    if (this.description) w.uint32(18).string(this.description);
    if (this.files) for (const v of this.files) w.record(26, v);
    if (this.haschanges) w.uint32(32).bool(this.haschanges);
    if (this.hash) w.uint32(42).string(this.hash);
    if (this.rebasedroot) w.uint32(48).bool(this.rebasedroot);
    if (this.restoredfromlocal) w.uint32(56).bool(this.restoredfromlocal);
    if (this.totalfilecount) w.uint32(66).string(this.totalfilecount);
    if (this.totalfilesize) w.uint32(74).string(this.totalfilesize);
  }
  toObject(): ObjectForm {
    return {
      change: this.change,
      description: this.description,
      filesList: this.getFilesList().map((v) => v.toObject()),
      haschanges: this.haschanges,
      hash: this.hash,
      rebasedroot: this.rebasedroot,
      restoredfromlocal: this.restoredfromlocal,
      totalfilecount: this.totalfilecount,
      totalfilesize: this.totalfilesize,
    };
  }
}

export class ProtoCmdSyncThumb {
  static readonly typeName = 'ProtoCmdSyncThumb';
  private cachedir = '';
  private skipped: ProtoSkippedFileResponse[] | undefined = undefined;
  private thumbnails: ProtoThumbnailResponse[] | undefined = undefined;
  getCachedir(): string { return this.cachedir; }
  setCachedir(v: string): void { this.cachedir = v; }
  getSkippedList(): ProtoSkippedFileResponse[] { return (this.skipped ??= []); }
  setSkippedList(v: ProtoSkippedFileResponse[]): void { this.skipped = v; }
  addSkipped(v: ProtoSkippedFileResponse): void { this.getSkippedList().push(v); }
  clearSkippedList(): void { this.skipped = undefined; }
  getThumbnailsList(): ProtoThumbnailResponse[] { return (this.thumbnails ??= []); }
  setThumbnailsList(v: ProtoThumbnailResponse[]): void { this.thumbnails = v; }
  addThumbnails(v: ProtoThumbnailResponse): void { this.getThumbnailsList().push(v); }
  clearThumbnailsList(): void { this.thumbnails = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdSyncThumb { return ProtoCmdSyncThumb.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdSyncThumb()): ProtoCmdSyncThumb {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.cachedir = r.string(); break;
        case 18: m.addSkipped(r.record(ProtoSkippedFileResponse)); break;
        case 26: m.addThumbnails(r.record(ProtoThumbnailResponse)); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.cachedir) w.uint32(10).string(this.cachedir);
    if (this.skipped) for (const v of this.skipped) w.record(18, v);
    if (this.thumbnails) for (const v of this.thumbnails) w.record(26, v);
  }
  toObject(): ObjectForm {
    return {
      cachedir: this.cachedir,
      skippedList: this.getSkippedList().map((v) => v.toObject()),
      thumbnailsList: this.getThumbnailsList().map((v) => v.toObject()),
    };
  }
}

export class ProtoCmdUnshelveChangelist {
  static readonly typeName = 'ProtoCmdUnshelveChangelist';
  private changelist = '';
  private files: ProtoXQChangeFileResponse[] | undefined = undefined;
  getChangelist(): string { return this.changelist; }
  setChangelist(v: string): void { this.changelist = v; }
  getFilesList(): ProtoXQChangeFileResponse[] { return (this.files ??= []); }
  setFilesList(v: ProtoXQChangeFileResponse[]): void { this.files = v; }
  addFiles(v: ProtoXQChangeFileResponse): void { this.getFilesList().push(v); }
  clearFilesList(): void { this.files = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdUnshelveChangelist { return ProtoCmdUnshelveChangelist.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdUnshelveChangelist()): ProtoCmdUnshelveChangelist {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.changelist = r.string(); break;
        case 18: m.addFiles(r.record(ProtoXQChangeFileResponse)); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.changelist) w.uint32(10).string(this.changelist);
    if (this.files) for (const v of this.files) w.record(18, v);
  }
  toObject(): ObjectForm {
    return {
      changelist: this.changelist,
      filesList: this.getFilesList().map((v) => v.toObject()),
    };
  }
}

export class ProtoCmdUnshelveToExperiment {
  static readonly typeName = 'ProtoCmdUnshelveToExperiment';
  private changelist = '';
  private experimentid = '';
  private experimentname = '';
  private files: ProtoXQChangeFileResponse[] | undefined = undefined;
  getChangelist(): string { return this.changelist; }
  setChangelist(v: string): void { this.changelist = v; }
  getExperimentid(): string { return this.experimentid; }
  setExperimentid(v: string): void { this.experimentid = v; }
  getExperimentname(): string { return this.experimentname; }
  setExperimentname(v: string): void { this.experimentname = v; }
  getFilesList(): ProtoXQChangeFileResponse[] { return (this.files ??= []); }
  setFilesList(v: ProtoXQChangeFileResponse[]): void { this.files = v; }
  addFiles(v: ProtoXQChangeFileResponse): void { this.getFilesList().push(v); }
  clearFilesList(): void { this.files = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdUnshelveToExperiment { return ProtoCmdUnshelveToExperiment.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdUnshelveToExperiment()): ProtoCmdUnshelveToExperiment {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.changelist = r.string(); break;
        case 18: m.experimentid = r.string(); break;
        case 26: m.experimentname = r.string(); break;
        case 34: m.addFiles(r.record(ProtoXQChangeFileResponse)); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.changelist) w.uint32(10).string(this.changelist);
    if (this.experimentid) w.uint32(18).string(this.experimentid);
    if (this.experimentname) w.uint32(26).string(this.experimentname);
    if (this.files) for (const v of this.files) w.record(34, v);
  }
  toObject(): ObjectForm {
    return {
      changelist: this.changelist,
      experimentid: this.experimentid,
      experimentname: this.experimentname,
      filesList: this.getFilesList().map((v) => v.toObject()),
    };
  }
}

export class ProtoCmdUpdateChangelist {
  static readonly typeName = 'ProtoCmdUpdateChangelist';
  private moved: ProtoXQReopenResponse[] | undefined = undefined;
  getMovedList(): ProtoXQReopenResponse[] { return (this.moved ??= []); }
  setMovedList(v: ProtoXQReopenResponse[]): void { this.moved = v; }
  addMoved(v: ProtoXQReopenResponse): void { this.getMovedList().push(v); }
  clearMovedList(): void { this.moved = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdUpdateChangelist { return ProtoCmdUpdateChangelist.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdUpdateChangelist()): ProtoCmdUpdateChangelist {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.addMoved(r.record(ProtoXQReopenResponse)); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.moved) for (const v of this.moved) w.record(10, v);
  }
  toObject(): ObjectForm {
    return {
      movedList: this.getMovedList().map((v) => v.toObject()),
    };
  }
}

export class ProtoCmdVersionConflict {
  static readonly typeName = 'ProtoCmdVersionConflict';
  private conflicts: Map<string, ProtoCmdVersionItemConflict> | undefined = undefined;
  private version = '';
  getConflictsMap(): Map<string, ProtoCmdVersionItemConflict> { return (this.conflicts ??= new Map()); }
  clearConflictsMap(): void { this.conflicts = undefined; }
  getVersion(): string { return this.version; }
  setVersion(v: string): void { this.version = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdVersionConflict { return ProtoCmdVersionConflict.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdVersionConflict()): ProtoCmdVersionConflict {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: r.recordEntry(m.getConflictsMap(), ProtoCmdVersionItemConflict); break;
        case 18: m.version = r.string(); break;
        default: r.skipField(tag);
      }
    }
    if (m.conflicts) m.conflicts = inKeyOrder(m.conflicts);
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.conflicts) w.recordMap(10, this.conflicts);
    if (this.version) w.uint32(18).string(this.version);
  }
  toObject(): ObjectForm {
    return {
      conflictsMap: Array.from(inKeyOrder(this.getConflictsMap()), ([k, v]) => [k, v.toObject()]),
      version: this.version,
    };
  }
}

export class ProtoCmdVersionItemConflict {
  static readonly typeName = 'ProtoCmdVersionItemConflict';
  private isevaluated = false;
  private isresolved = false;
  private keep = '';
  private mine: ProtoVersionItem | undefined = undefined;
  private myaction = '';
  private resolution: ProtoVersionItem | undefined = undefined;
  private theiraction = '';
  private theirs: ProtoVersionItem | undefined = undefined;
  getIsevaluated(): boolean { return this.isevaluated; }
  setIsevaluated(v: boolean): void { this.isevaluated = v; }
  getIsresolved(): boolean { return this.isresolved; }
  setIsresolved(v: boolean): void { this.isresolved = v; }
  getKeep(): string { return this.keep; }
  setKeep(v: string): void { this.keep = v; }
  getMine(): ProtoVersionItem | undefined { return this.mine; }
  setMine(v: ProtoVersionItem | undefined): void { this.mine = v; }
  hasMine(): boolean { return this.mine !== undefined; }
  clearMine(): void { this.mine = undefined; }
  getMyaction(): string { return this.myaction; }
  setMyaction(v: string): void { this.myaction = v; }
  getResolution(): ProtoVersionItem | undefined { return this.resolution; }
  setResolution(v: ProtoVersionItem | undefined): void { this.resolution = v; }
  hasResolution(): boolean { return this.resolution !== undefined; }
  clearResolution(): void { this.resolution = undefined; }
  getTheiraction(): string { return this.theiraction; }
  setTheiraction(v: string): void { this.theiraction = v; }
  getTheirs(): ProtoVersionItem | undefined { return this.theirs; }
  setTheirs(v: ProtoVersionItem | undefined): void { this.theirs = v; }
  hasTheirs(): boolean { return this.theirs !== undefined; }
  clearTheirs(): void { this.theirs = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdVersionItemConflict { return ProtoCmdVersionItemConflict.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdVersionItemConflict()): ProtoCmdVersionItemConflict {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 8: m.isevaluated = r.bool(); break;
        case 16: m.isresolved = r.bool(); break;
        case 26: m.keep = r.string(); break;
        case 34: m.mine = r.record(ProtoVersionItem); break;
        case 42: m.myaction = r.string(); break;
        case 50: m.resolution = r.record(ProtoVersionItem); break;
        case 58: m.theiraction = r.string(); break;
        case 66: m.theirs = r.record(ProtoVersionItem); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.isevaluated) w.uint32(8).bool(this.isevaluated);
    if (this.isresolved) w.uint32(16).bool(this.isresolved);
    if (this.keep) w.uint32(26).string(this.keep);
    if (this.mine) w.record(34, this.mine);
    if (this.myaction) w.uint32(42).string(this.myaction);
    if (this.resolution) w.record(50, this.resolution);
    if (this.theiraction) w.uint32(58).string(this.theiraction);
    if (this.theirs) w.record(66, this.theirs);
  }
  toObject(): ObjectForm {
    return {
      isevaluated: this.isevaluated,
      isresolved: this.isresolved,
      keep: this.keep,
      mine: this.mine?.toObject(),
      myaction: this.myaction,
      resolution: this.resolution?.toObject(),
      theiraction: this.theiraction,
      theirs: this.theirs?.toObject(),
    };
  }
}

export class ProtoCmdXQServers {
  static readonly typeName = 'ProtoCmdXQServers';
  private xqservers: ProtoXQServerInfo[] | undefined = undefined;
  getXqserversList(): ProtoXQServerInfo[] { return (this.xqservers ??= []); }
  setXqserversList(v: ProtoXQServerInfo[]): void { this.xqservers = v; }
  addXqservers(v: ProtoXQServerInfo): void { this.getXqserversList().push(v); }
  clearXqserversList(): void { this.xqservers = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoCmdXQServers { return ProtoCmdXQServers.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCmdXQServers()): ProtoCmdXQServers {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.addXqservers(r.record(ProtoXQServerInfo)); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.xqservers) for (const v of this.xqservers) w.record(10, v);
  }
  toObject(): ObjectForm {
    return {
      xqserversList: this.getXqserversList().map((v) => v.toObject()),
    };
  }
}

export class ProtoConflictData {
  static readonly typeName = 'ProtoConflictData';
  private myversion = '';
  private theirversion = '';
  private type = 0;
  getMyversion(): string { return this.myversion; }
  setMyversion(v: string): void { this.myversion = v; }
  getTheirversion(): string { return this.theirversion; }
  setTheirversion(v: string): void { this.theirversion = v; }
  getType(): number { return this.type; }
  setType(v: number): void { this.type = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoConflictData { return ProtoConflictData.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoConflictData()): ProtoConflictData {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.myversion = r.string(); break;
        case 18: m.theirversion = r.string(); break;
        case 24: m.type = r.int32(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.myversion) w.uint32(10).string(this.myversion);
    if (this.theirversion) w.uint32(18).string(this.theirversion);
    if (this.type) w.uint32(24).int32(this.type);
  }
  toObject(): ObjectForm {
    return {
      myversion: this.myversion,
      theirversion: this.theirversion,
      type: this.type,
    };
  }
}

export class ProtoCreator {
  static readonly typeName = 'ProtoCreator';
  private name = '';
  private schema = 0;
  private version = '';
  getName(): string { return this.name; }
  setName(v: string): void { this.name = v; }
  getSchema(): number { return this.schema; }
  setSchema(v: number): void { this.schema = v; }
  getVersion(): string { return this.version; }
  setVersion(v: string): void { this.version = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoCreator { return ProtoCreator.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoCreator()): ProtoCreator {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.name = r.string(); break;
        case 16: m.schema = r.int64Number(); break;
        case 26: m.version = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.name) w.uint32(10).string(this.name);
    if (this.schema) w.uint32(16).int64Number(this.schema);
    if (this.version) w.uint32(26).string(this.version);
  }
  toObject(): ObjectForm {
    return {
      name: this.name,
      schema: this.schema,
      version: this.version,
    };
  }
}

export class ProtoDetailedChange {
  static readonly typeName = 'ProtoDetailedChange';
  private changelist: ProtoXQChangesResponse | undefined = undefined;
  private files: ProtoXQChangeFileResponse[] | undefined = undefined;
  private shelvedfiles: ProtoXQChangeFileResponse[] | undefined = undefined;
  getChangelist(): ProtoXQChangesResponse | undefined { return this.changelist; }
  setChangelist(v: ProtoXQChangesResponse | undefined): void { this.changelist = v; }
  hasChangelist(): boolean { return this.changelist !== undefined; }
  clearChangelist(): void { this.changelist = undefined; }
  getFilesList(): ProtoXQChangeFileResponse[] { return (this.files ??= []); }
  setFilesList(v: ProtoXQChangeFileResponse[]): void { this.files = v; }
  addFiles(v: ProtoXQChangeFileResponse): void { this.getFilesList().push(v); }
  clearFilesList(): void { this.files = undefined; }
  getShelvedfilesList(): ProtoXQChangeFileResponse[] { return (this.shelvedfiles ??= []); }
  setShelvedfilesList(v: ProtoXQChangeFileResponse[]): void { this.shelvedfiles = v; }
  addShelvedfiles(v: ProtoXQChangeFileResponse): void { this.getShelvedfilesList().push(v); }
  clearShelvedfilesList(): void { this.shelvedfiles = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoDetailedChange { return ProtoDetailedChange.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoDetailedChange()): ProtoDetailedChange {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.changelist = r.record(ProtoXQChangesResponse); break;
        case 18: m.addFiles(r.record(ProtoXQChangeFileResponse)); break;
        case 26: m.addShelvedfiles(r.record(ProtoXQChangeFileResponse)); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.changelist) w.record(10, this.changelist);
    if (this.files) for (const v of this.files) w.record(18, v);
    if (this.shelvedfiles) for (const v of this.shelvedfiles) w.record(26, v);
  }
  toObject(): ObjectForm {
    return {
      changelist: this.changelist?.toObject(),
      filesList: this.getFilesList().map((v) => v.toObject()),
      shelvedfilesList: this.getShelvedfilesList().map((v) => v.toObject()),
    };
  }
}

export class ProtoDiffEntry {
  static readonly typeName = 'ProtoDiffEntry';
  private operation = 0;
  private operationstr = '';
  private text = '';
  getOperation(): number { return this.operation; }
  setOperation(v: number): void { this.operation = v; }
  getOperationstr(): string { return this.operationstr; }
  setOperationstr(v: string): void { this.operationstr = v; }
  getText(): string { return this.text; }
  setText(v: string): void { this.text = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoDiffEntry { return ProtoDiffEntry.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoDiffEntry()): ProtoDiffEntry {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 8: m.operation = r.int64Number(); break;
        case 18: m.operationstr = r.string(); break;
        case 26: m.text = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.operation) w.uint32(8).int64Number(this.operation);
    if (this.operationstr) w.uint32(18).string(this.operationstr);
    if (this.text) w.uint32(26).string(this.text);
  }
  toObject(): ObjectForm {
    return {
      operation: this.operation,
      operationstr: this.operationstr,
      text: this.text,
    };
  }
}

export class ProtoDirInfo {
  static readonly typeName = 'ProtoDirInfo';
  private commondir = '';
  private workdir = '';
  private workspace: ProtoWorkspace | undefined = undefined;
  getCommondir(): string { return this.commondir; }
  setCommondir(v: string): void { this.commondir = v; }
  getWorkdir(): string { return this.workdir; }
  setWorkdir(v: string): void { this.workdir = v; }
  getWorkspace(): ProtoWorkspace | undefined { return this.workspace; }
  setWorkspace(v: ProtoWorkspace | undefined): void { this.workspace = v; }
  hasWorkspace(): boolean { return this.workspace !== undefined; }
  clearWorkspace(): void { this.workspace = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoDirInfo { return ProtoDirInfo.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoDirInfo()): ProtoDirInfo {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.commondir = r.string(); break;
        case 18: m.workdir = r.string(); break;
        case 26: m.workspace = r.record(ProtoWorkspace); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.commondir) w.uint32(10).string(this.commondir);
    if (this.workdir) w.uint32(18).string(this.workdir);
    if (this.workspace) w.record(26, this.workspace);
  }
  toObject(): ObjectForm {
    return {
      commondir: this.commondir,
      workdir: this.workdir,
      workspace: this.workspace?.toObject(),
    };
  }
}

export class ProtoExperiment {
  static readonly typeName = 'ProtoExperiment';
  private agentdata: Map<string, string> | undefined = undefined;
  private description = '';
  private id = '';
  private label = '';
  private labels: string[] | undefined = undefined;
  private lastsubmitted = '';
  private name = '';
  private userdata: Map<string, string> | undefined = undefined;
  getAgentdataMap(): Map<string, string> { return (this.agentdata ??= new Map()); }
  clearAgentdataMap(): void { this.agentdata = undefined; }
  getDescription(): string { return this.description; }
  setDescription(v: string): void { this.description = v; }
  getId(): string { return this.id; }
  setId(v: string): void { this.id = v; }
  getLabel(): string { return this.label; }
  setLabel(v: string): void { this.label = v; }
  getLabelsList(): string[] { return (this.labels ??= []); }
  setLabelsList(v: string[]): void { this.labels = v; }
  addLabels(v: string): void { this.getLabelsList().push(v); }
  clearLabelsList(): void { this.labels = undefined; }
  getLastsubmitted(): string { return this.lastsubmitted; }
  setLastsubmitted(v: string): void { this.lastsubmitted = v; }
  getName(): string { return this.name; }
  setName(v: string): void { this.name = v; }
  getUserdataMap(): Map<string, string> { return (this.userdata ??= new Map()); }
  clearUserdataMap(): void { this.userdata = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoExperiment { return ProtoExperiment.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoExperiment()): ProtoExperiment {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: r.textEntry(m.getAgentdataMap()); break;
        case 18: m.description = r.string(); break;
        case 26: m.id = r.string(); break;
        case 34: m.label = r.string(); break;
        case 42: m.addLabels(r.string()); break;
        case 50: m.lastsubmitted = r.string(); break;
        case 58: m.name = r.string(); break;
        case 66: r.textEntry(m.getUserdataMap()); break;
        default: r.skipField(tag);
      }
    }
    if (m.agentdata) m.agentdata = inKeyOrder(m.agentdata);
    if (m.userdata) m.userdata = inKeyOrder(m.userdata);
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.agentdata) w.textMap(10, this.agentdata);
    if (this.description) w.uint32(18).string(this.description);
    if (this.id) w.uint32(26).string(this.id);
    if (this.label) w.uint32(34).string(this.label);
    if (this.labels) for (const v of this.labels) w.uint32(42).string(v);
    if (this.lastsubmitted) w.uint32(50).string(this.lastsubmitted);
    if (this.name) w.uint32(58).string(this.name);
    if (this.userdata) w.textMap(66, this.userdata);
  }
  toObject(): ObjectForm {
    return {
      agentdataMap: Array.from(inKeyOrder(this.getAgentdataMap())),
      description: this.description,
      id: this.id,
      label: this.label,
      labelsList: this.getLabelsList().slice(),
      lastsubmitted: this.lastsubmitted,
      name: this.name,
      userdataMap: Array.from(inKeyOrder(this.getUserdataMap())),
    };
  }
}

export class ProtoExperimentHead {
  static readonly typeName = 'ProtoExperimentHead';
  private hash = '';
  private id = '';
  private isdetached = false;
  private target = '';
  getHash(): string { return this.hash; }
  setHash(v: string): void { this.hash = v; }
  getId(): string { return this.id; }
  setId(v: string): void { this.id = v; }
  getIsdetached(): boolean { return this.isdetached; }
  setIsdetached(v: boolean): void { this.isdetached = v; }
  getTarget(): string { return this.target; }
  setTarget(v: string): void { this.target = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoExperimentHead { return ProtoExperimentHead.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoExperimentHead()): ProtoExperimentHead {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.hash = r.string(); break;
        case 18: m.id = r.string(); break;
        case 24: m.isdetached = r.bool(); break;
        case 34: m.target = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.hash) w.uint32(10).string(this.hash);
    if (this.id) w.uint32(18).string(this.id);
    if (this.isdetached) w.uint32(24).bool(this.isdetached);
    if (this.target) w.uint32(34).string(this.target);
  }
  toObject(): ObjectForm {
    return {
      hash: this.hash,
      id: this.id,
      isdetached: this.isdetached,
      target: this.target,
    };
  }
}

export class ProtoExperimentProperties {
  static readonly typeName = 'ProtoExperimentProperties';
  private properties: ProtoExperimentProperty[] | undefined = undefined;
  getPropertiesList(): ProtoExperimentProperty[] { return (this.properties ??= []); }
  setPropertiesList(v: ProtoExperimentProperty[]): void { this.properties = v; }
  addProperties(v: ProtoExperimentProperty): void { this.getPropertiesList().push(v); }
  clearPropertiesList(): void { this.properties = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoExperimentProperties { return ProtoExperimentProperties.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoExperimentProperties()): ProtoExperimentProperties {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.addProperties(r.record(ProtoExperimentProperty)); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.properties) for (const v of this.properties) w.record(10, v);
  }
  toObject(): ObjectForm {
    return {
      propertiesList: this.getPropertiesList().map((v) => v.toObject()),
    };
  }
}

export class ProtoExperimentProperty {
  static readonly typeName = 'ProtoExperimentProperty';
  private key = '';
  private value = '';
  getKey(): string { return this.key; }
  setKey(v: string): void { this.key = v; }
  getValue(): string { return this.value; }
  setValue(v: string): void { this.value = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoExperimentProperty { return ProtoExperimentProperty.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoExperimentProperty()): ProtoExperimentProperty {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.key = r.string(); break;
        case 18: m.value = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.key) w.uint32(10).string(this.key);
    if (this.value) w.uint32(18).string(this.value);
  }
  toObject(): ObjectForm {
    return {
      key: this.key,
      value: this.value,
    };
  }
}

export class ProtoGenericProgress {
  static readonly typeName = 'ProtoGenericProgress';
  private isdeterminate = false;
  private label = '';
  private progress = 0;
  getIsdeterminate(): boolean { return this.isdeterminate; }
  setIsdeterminate(v: boolean): void { this.isdeterminate = v; }
  getLabel(): string { return this.label; }
  setLabel(v: string): void { this.label = v; }
  getProgress(): number { return this.progress; }
  setProgress(v: number): void { this.progress = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoGenericProgress { return ProtoGenericProgress.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoGenericProgress()): ProtoGenericProgress {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 8: m.isdeterminate = r.bool(); break;
        case 18: m.label = r.string(); break;
        case 29: m.progress = r.float(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.isdeterminate) w.uint32(8).bool(this.isdeterminate);
    if (this.label) w.uint32(18).string(this.label);
    if (this.progress) w.uint32(29).float(this.progress);
  }
  toObject(): ObjectForm {
    return {
      isdeterminate: this.isdeterminate,
      label: this.label,
      progress: this.progress,
    };
  }
}

export class ProtoGraphNode {
  static readonly typeName = 'ProtoGraphNode';
  private branchname = '';
  private hash = '';
  private isexchanged = false;
  private parent = '';
  private rightmostx = 0;
  private x = 0;
  private y = 0;
  getBranchname(): string { return this.branchname; }
  setBranchname(v: string): void { this.branchname = v; }
  getHash(): string { return this.hash; }
  setHash(v: string): void { this.hash = v; }
  getIsexchanged(): boolean { return this.isexchanged; }
  setIsexchanged(v: boolean): void { this.isexchanged = v; }
  getParent(): string { return this.parent; }
  setParent(v: string): void { this.parent = v; }
  getRightmostx(): number { return this.rightmostx; }
  setRightmostx(v: number): void { this.rightmostx = v; }
  getX(): number { return this.x; }
  setX(v: number): void { this.x = v; }
  getY(): number { return this.y; }
  setY(v: number): void { this.y = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoGraphNode { return ProtoGraphNode.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoGraphNode()): ProtoGraphNode {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.branchname = r.string(); break;
        case 18: m.hash = r.string(); break;
        case 24: m.isexchanged = r.bool(); break;
        case 34: m.parent = r.string(); break;
        case 40: m.rightmostx = r.int32(); break;
        case 48: m.x = r.int32(); break;
        case 56: m.y = r.int32(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.branchname) w.uint32(10).string(this.branchname);
    if (this.hash) w.uint32(18).string(this.hash);
    if (this.isexchanged) w.uint32(24).bool(this.isexchanged);
    if (this.parent) w.uint32(34).string(this.parent);
    if (this.rightmostx) w.uint32(40).int32(this.rightmostx);
    if (this.x) w.uint32(48).int32(this.x);
    if (this.y) w.uint32(56).int32(this.y);
  }
  toObject(): ObjectForm {
    return {
      branchname: this.branchname,
      hash: this.hash,
      isexchanged: this.isexchanged,
      parent: this.parent,
      rightmostx: this.rightmostx,
      x: this.x,
      y: this.y,
    };
  }
}

export class ProtoGraphStructure {
  static readonly typeName = 'ProtoGraphStructure';
  private branches: string[] | undefined = undefined;
  private encoding = '';
  private endnode = '';
  private graph = '';
  private head = '';
  private nextnode = '';
  private nodes: ProtoGraphNode[] | undefined = undefined;
  private path = '';
  private rightmostlane = 0;
  private startnode = '';
  getBranchesList(): string[] { return (this.branches ??= []); }
  setBranchesList(v: string[]): void { this.branches = v; }
  addBranches(v: string): void { this.getBranchesList().push(v); }
  clearBranchesList(): void { this.branches = undefined; }
  getEncoding(): string { return this.encoding; }
  setEncoding(v: string): void { this.encoding = v; }
  getEndnode(): string { return this.endnode; }
  setEndnode(v: string): void { this.endnode = v; }
  getGraph(): string { return this.graph; }
  setGraph(v: string): void { this.graph = v; }
  getHead(): string { return this.head; }
  setHead(v: string): void { this.head = v; }
  getNextnode(): string { return this.nextnode; }
  setNextnode(v: string): void { this.nextnode = v; }
  getNodesList(): ProtoGraphNode[] { return (this.nodes ??= []); }
  setNodesList(v: ProtoGraphNode[]): void { this.nodes = v; }
  addNodes(v: ProtoGraphNode): void { this.getNodesList().push(v); }
  clearNodesList(): void { this.nodes = undefined; }
  getPath(): string { return this.path; }
  setPath(v: string): void { this.path = v; }
  getRightmostlane(): number { return this.rightmostlane; }
  setRightmostlane(v: number): void { this.rightmostlane = v; }
  getStartnode(): string { return this.startnode; }
  setStartnode(v: string): void { this.startnode = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoGraphStructure { return ProtoGraphStructure.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoGraphStructure()): ProtoGraphStructure {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.addBranches(r.string()); break;
        case 18: m.encoding = r.string(); break;
        case 26: m.endnode = r.string(); break;
        case 34: m.graph = r.string(); break;
        case 42: m.head = r.string(); break;
        case 50: m.nextnode = r.string(); break;
        case 58: m.addNodes(r.record(ProtoGraphNode)); break;
        case 66: m.path = r.string(); break;
        case 72: m.rightmostlane = r.int32(); break;
        case 82: m.startnode = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.branches) for (const v of this.branches) w.uint32(10).string(v);
    if (this.encoding) w.uint32(18).string(this.encoding);
    if (this.endnode) w.uint32(26).string(this.endnode);
    if (this.graph) w.uint32(34).string(this.graph);
    if (this.head) w.uint32(42).string(this.head);
    if (this.nextnode) w.uint32(50).string(this.nextnode);
    if (this.nodes) for (const v of this.nodes) w.record(58, v);
    if (this.path) w.uint32(66).string(this.path);
    if (this.rightmostlane) w.uint32(72).int32(this.rightmostlane);
    if (this.startnode) w.uint32(82).string(this.startnode);
  }
  toObject(): ObjectForm {
    return {
      branchesList: this.getBranchesList().slice(),
      encoding: this.encoding,
      endnode: this.endnode,
      graph: this.graph,
      head: this.head,
      nextnode: this.nextnode,
      nodesList: this.getNodesList().map((v) => v.toObject()),
      path: this.path,
      rightmostlane: this.rightmostlane,
      startnode: this.startnode,
    };
  }
}

export class ProtoHead {
  static readonly typeName = 'ProtoHead';
  private hash = '';
  private isdetached = false;
  private target = '';
  getHash(): string { return this.hash; }
  setHash(v: string): void { this.hash = v; }
  getIsdetached(): boolean { return this.isdetached; }
  setIsdetached(v: boolean): void { this.isdetached = v; }
  getTarget(): string { return this.target; }
  setTarget(v: string): void { this.target = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoHead { return ProtoHead.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoHead()): ProtoHead {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.hash = r.string(); break;
        case 16: m.isdetached = r.bool(); break;
        case 26: m.target = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.hash) w.uint32(10).string(this.hash);
    if (this.isdetached) w.uint32(16).bool(this.isdetached);
    if (this.target) w.uint32(26).string(this.target);
  }
  toObject(): ObjectForm {
    return {
      hash: this.hash,
      isdetached: this.isdetached,
      target: this.target,
    };
  }
}

export class ProtoHeader {
  static readonly typeName = 'ProtoHeader';
  private exitcode = 0;
  private name = '';
  private schemaversion = 0;
  private type = '';
  getExitcode(): number { return this.exitcode; }
  setExitcode(v: number): void { this.exitcode = v; }
  getName(): string { return this.name; }
  setName(v: string): void { this.name = v; }
  getSchemaversion(): number { return this.schemaversion; }
  setSchemaversion(v: number): void { this.schemaversion = v; }
  getType(): string { return this.type; }
  setType(v: string): void { this.type = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoHeader { return ProtoHeader.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoHeader()): ProtoHeader {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 8: m.exitcode = r.int64Number(); break;
        case 18: m.name = r.string(); break;
        case 24: m.schemaversion = r.int64Number(); break;
        case 34: m.type = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.exitcode) w.uint32(8).int64Number(this.exitcode);
    if (this.name) w.uint32(18).string(this.name);
    if (this.schemaversion) w.uint32(24).int64Number(this.schemaversion);
    if (this.type) w.uint32(34).string(this.type);
  }
  toObject(): ObjectForm {
    return {
      exitcode: this.exitcode,
      name: this.name,
      schemaversion: this.schemaversion,
      type: this.type,
    };
  }
}

export class ProtoIgnoredItem {
  static readonly typeName = 'ProtoIgnoredItem';
  private ignored = false;
  private path = '';
  getIgnored(): boolean { return this.ignored; }
  setIgnored(v: boolean): void { this.ignored = v; }
  getPath(): string { return this.path; }
  setPath(v: string): void { this.path = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoIgnoredItem { return ProtoIgnoredItem.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoIgnoredItem()): ProtoIgnoredItem {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 8: m.ignored = r.bool(); break;
        case 18: m.path = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.ignored) w.uint32(8).bool(this.ignored);
    if (this.path) w.uint32(18).string(this.path);
  }
  toObject(): ObjectForm {
    return {
      ignored: this.ignored,
      path: this.path,
    };
  }
}

export class ProtoInfo {
  static readonly typeName = 'ProtoInfo';
  private creator: ProtoCreator | undefined = undefined;
  private workspace: ProtoWorkspace | undefined = undefined;
  getCreator(): ProtoCreator | undefined { return this.creator; }
  setCreator(v: ProtoCreator | undefined): void { this.creator = v; }
  hasCreator(): boolean { return this.creator !== undefined; }
  clearCreator(): void { this.creator = undefined; }
  getWorkspace(): ProtoWorkspace | undefined { return this.workspace; }
  setWorkspace(v: ProtoWorkspace | undefined): void { this.workspace = v; }
  hasWorkspace(): boolean { return this.workspace !== undefined; }
  clearWorkspace(): void { this.workspace = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoInfo { return ProtoInfo.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoInfo()): ProtoInfo {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.creator = r.record(ProtoCreator); break;
        case 18: m.workspace = r.record(ProtoWorkspace); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.creator) w.record(10, this.creator);
    if (this.workspace) w.record(18, this.workspace);
  }
  toObject(): ObjectForm {
    return {
      creator: this.creator?.toObject(),
      workspace: this.workspace?.toObject(),
    };
  }
}

export class ProtoOrvikConfig {
  static readonly typeName = 'ProtoOrvikConfig';
  private xqcharset = '';
  private xqclient = '';
  private xqcommandcharset = '';
  private xqhost = '';
  private xqport = '';
  private xquser = '';
  getXqcharset(): string { return this.xqcharset; }
  setXqcharset(v: string): void { this.xqcharset = v; }
  getXqclient(): string { return this.xqclient; }
  setXqclient(v: string): void { this.xqclient = v; }
  getXqcommandcharset(): string { return this.xqcommandcharset; }
  setXqcommandcharset(v: string): void { this.xqcommandcharset = v; }
  getXqhost(): string { return this.xqhost; }
  setXqhost(v: string): void { this.xqhost = v; }
  getXqport(): string { return this.xqport; }
  setXqport(v: string): void { this.xqport = v; }
  getXquser(): string { return this.xquser; }
  setXquser(v: string): void { this.xquser = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoOrvikConfig { return ProtoOrvikConfig.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoOrvikConfig()): ProtoOrvikConfig {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.xqcharset = r.string(); break;
        case 18: m.xqclient = r.string(); break;
        case 26: m.xqcommandcharset = r.string(); break;
        case 34: m.xqhost = r.string(); break;
        case 42: m.xqport = r.string(); break;
        case 50: m.xquser = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.xqcharset) w.uint32(10).string(this.xqcharset);
    if (this.xqclient) w.uint32(18).string(this.xqclient);
    if (this.xqcommandcharset) w.uint32(26).string(this.xqcommandcharset);
    if (this.xqhost) w.uint32(34).string(this.xqhost);
    if (this.xqport) w.uint32(42).string(this.xqport);
    if (this.xquser) w.uint32(50).string(this.xquser);
  }
  toObject(): ObjectForm {
    return {
      xqcharset: this.xqcharset,
      xqclient: this.xqclient,
      xqcommandcharset: this.xqcommandcharset,
      xqhost: this.xqhost,
      xqport: this.xqport,
      xquser: this.xquser,
    };
  }
}

export class ProtoOrvikErrorPayload_ConnectionContext {
  static readonly typeName = 'ProtoOrvikErrorPayload_ConnectionContext';
  private cwd = '';
  private xqclient = '';
  private xqconfig = '';
  private xqhost = '';
  private xqport = '';
  private xquser = '';
  getCwd(): string { return this.cwd; }
  setCwd(v: string): void { this.cwd = v; }
  getXqclient(): string { return this.xqclient; }
  setXqclient(v: string): void { this.xqclient = v; }
  getXqconfig(): string { return this.xqconfig; }
  setXqconfig(v: string): void { this.xqconfig = v; }
  getXqhost(): string { return this.xqhost; }
  setXqhost(v: string): void { this.xqhost = v; }
  getXqport(): string { return this.xqport; }
  setXqport(v: string): void { this.xqport = v; }
  getXquser(): string { return this.xquser; }
  setXquser(v: string): void { this.xquser = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoOrvikErrorPayload_ConnectionContext { return ProtoOrvikErrorPayload_ConnectionContext.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoOrvikErrorPayload_ConnectionContext()): ProtoOrvikErrorPayload_ConnectionContext {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.cwd = r.string(); break;
        case 18: m.xqclient = r.string(); break;
        case 26: m.xqconfig = r.string(); break;
        case 34: m.xqhost = r.string(); break;
        case 42: m.xqport = r.string(); break;
        case 50: m.xquser = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.cwd) w.uint32(10).string(this.cwd);
    if (this.xqclient) w.uint32(18).string(this.xqclient);
    if (this.xqconfig) w.uint32(26).string(this.xqconfig);
    if (this.xqhost) w.uint32(34).string(this.xqhost);
    if (this.xqport) w.uint32(42).string(this.xqport);
    if (this.xquser) w.uint32(50).string(this.xquser);
  }
  toObject(): ObjectForm {
    return {
      cwd: this.cwd,
      xqclient: this.xqclient,
      xqconfig: this.xqconfig,
      xqhost: this.xqhost,
      xqport: this.xqport,
      xquser: this.xquser,
    };
  }
}

export class ProtoOrvikErrorPayload_FilesOpen {
  static readonly typeName = 'ProtoOrvikErrorPayload_FilesOpen';
  private depotpaths: string[] | undefined = undefined;
  getDepotpathsList(): string[] { return (this.depotpaths ??= []); }
  setDepotpathsList(v: string[]): void { this.depotpaths = v; }
  addDepotpaths(v: string): void { this.getDepotpathsList().push(v); }
  clearDepotpathsList(): void { this.depotpaths = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoOrvikErrorPayload_FilesOpen { return ProtoOrvikErrorPayload_FilesOpen.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoOrvikErrorPayload_FilesOpen()): ProtoOrvikErrorPayload_FilesOpen {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.addDepotpaths(r.string()); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.depotpaths) for (const v of this.depotpaths) w.uint32(10).string(v);
  }
  toObject(): ObjectForm {
    return {
      depotpathsList: this.getDepotpathsList().slice(),
    };
  }
}

export class ProtoOrvikErrorPayload_GenericSubmit {
  static readonly typeName = 'ProtoOrvikErrorPayload_GenericSubmit';
  private change = '';
  getChange(): string { return this.change; }
  setChange(v: string): void { this.change = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoOrvikErrorPayload_GenericSubmit { return ProtoOrvikErrorPayload_GenericSubmit.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoOrvikErrorPayload_GenericSubmit()): ProtoOrvikErrorPayload_GenericSubmit {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.change = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.change) w.uint32(10).string(this.change);
  }
  toObject(): ObjectForm {
    return {
      change: this.change,
    };
  }
}

export class ProtoOrvikErrorPayload_UnresolvedFiles {
  static readonly typeName = 'ProtoOrvikErrorPayload_UnresolvedFiles';
  private depotpaths: string[] | undefined = undefined;
  getDepotpathsList(): string[] { return (this.depotpaths ??= []); }
  setDepotpathsList(v: string[]): void { this.depotpaths = v; }
  addDepotpaths(v: string): void { this.getDepotpathsList().push(v); }
  clearDepotpathsList(): void { this.depotpaths = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoOrvikErrorPayload_UnresolvedFiles { return ProtoOrvikErrorPayload_UnresolvedFiles.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoOrvikErrorPayload_UnresolvedFiles()): ProtoOrvikErrorPayload_UnresolvedFiles {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.addDepotpaths(r.string()); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.depotpaths) for (const v of this.depotpaths) w.uint32(10).string(v);
  }
  toObject(): ObjectForm {
    return {
      depotpathsList: this.getDepotpathsList().slice(),
    };
  }
}

export class ProtoOrvikErrorPayload_VersionSubmitted {
  static readonly typeName = 'ProtoOrvikErrorPayload_VersionSubmitted';
  private change = '';
  private hash = '';
  getChange(): string { return this.change; }
  setChange(v: string): void { this.change = v; }
  getHash(): string { return this.hash; }
  setHash(v: string): void { this.hash = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoOrvikErrorPayload_VersionSubmitted { return ProtoOrvikErrorPayload_VersionSubmitted.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoOrvikErrorPayload_VersionSubmitted()): ProtoOrvikErrorPayload_VersionSubmitted {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.change = r.string(); break;
        case 18: m.hash = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.change) w.uint32(10).string(this.change);
    if (this.hash) w.uint32(18).string(this.hash);
  }
  toObject(): ObjectForm {
    return {
      change: this.change,
      hash: this.hash,
    };
  }
}

export class ProtoOrvikErrorSchema {
  static readonly typeName = 'ProtoOrvikErrorSchema';
  private category = '';
  private code = 0;
  private jsonpayload = '';
  private message = '';
  private shortdesc = '';
  private trace = '';
  getCategory(): string { return this.category; }
  setCategory(v: string): void { this.category = v; }
  getCode(): number { return this.code; }
  setCode(v: number): void { this.code = v; }
  getJsonpayload(): string { return this.jsonpayload; }
  setJsonpayload(v: string): void { this.jsonpayload = v; }
  getMessage(): string { return this.message; }
  setMessage(v: string): void { this.message = v; }
  getShortdesc(): string { return this.shortdesc; }
  setShortdesc(v: string): void { this.shortdesc = v; }
  getTrace(): string { return this.trace; }
  setTrace(v: string): void { this.trace = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoOrvikErrorSchema { return ProtoOrvikErrorSchema.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoOrvikErrorSchema()): ProtoOrvikErrorSchema {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.category = r.string(); break;
        case 16: m.code = r.int64Number(); break;
        case 26: m.jsonpayload = r.string(); break;
        case 34: m.message = r.string(); break;
        case 50: m.shortdesc = r.string(); break;
        case 58: m.trace = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.category) w.uint32(10).string(this.category);
    if (this.code) w.uint32(16).int64Number(this.code);
    if (this.jsonpayload) w.uint32(26).string(this.jsonpayload);
    if (this.message) w.uint32(34).string(this.message);
    if (this.shortdesc) w.uint32(50).string(this.shortdesc);
    if (this.trace) w.uint32(58).string(this.trace);
  }
  toObject(): ObjectForm {
    return {
      category: this.category,
      code: this.code,
      jsonpayload: this.jsonpayload,
      message: this.message,
      shortdesc: this.shortdesc,
      trace: this.trace,
    };
  }
}

export class ProtoOrvikSubmitChangelist {
  static readonly typeName = 'ProtoOrvikSubmitChangelist';
  private change = '';
  private locked = '';
  private submittedchange = '';
  private submittedfiles: ProtoXQFileResponse[] | undefined = undefined;
  getChange(): string { return this.change; }
  setChange(v: string): void { this.change = v; }
  getLocked(): string { return this.locked; }
  setLocked(v: string): void { this.locked = v; }
  getSubmittedchange(): string { return this.submittedchange; }
  setSubmittedchange(v: string): void { this.submittedchange = v; }
  getSubmittedfilesList(): ProtoXQFileResponse[] { return (this.submittedfiles ??= []); }
  setSubmittedfilesList(v: ProtoXQFileResponse[]): void { this.submittedfiles = v; }
  addSubmittedfiles(v: ProtoXQFileResponse): void { this.getSubmittedfilesList().push(v); }
  clearSubmittedfilesList(): void { this.submittedfiles = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoOrvikSubmitChangelist { return ProtoOrvikSubmitChangelist.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoOrvikSubmitChangelist()): ProtoOrvikSubmitChangelist {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.change = r.string(); break;
        case 18: m.locked = r.string(); break;
        case 26: m.submittedchange = r.string(); break;
        case 34: m.addSubmittedfiles(r.record(ProtoXQFileResponse)); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.change) w.uint32(10).string(this.change);
    if (this.locked) w.uint32(18).string(this.locked);
    if (this.submittedchange) w.uint32(26).string(this.submittedchange);
    if (this.submittedfiles) for (const v of this.submittedfiles) w.record(34, v);
  }
  toObject(): ObjectForm {
    return {
      change: this.change,
      locked: this.locked,
      submittedchange: this.submittedchange,
      submittedfilesList: this.getSubmittedfilesList().map((v) => v.toObject()),
    };
  }
}

export class ProtoReference {
  static readonly typeName = 'ProtoReference';
  private hash = '';
  private name = '';
  getHash(): string { return this.hash; }
  setHash(v: string): void { this.hash = v; }
  getName(): string { return this.name; }
  setName(v: string): void { this.name = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoReference { return ProtoReference.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoReference()): ProtoReference {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.hash = r.string(); break;
        case 18: m.name = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.hash) w.uint32(10).string(this.hash);
    if (this.name) w.uint32(18).string(this.name);
  }
  toObject(): ObjectForm {
    return {
      hash: this.hash,
      name: this.name,
    };
  }
}

export class ProtoRemoveResult {
  static readonly typeName = 'ProtoRemoveResult';
  private lastreplacement = '';
  private removedexchanges: ProtoVersionExchange[] | undefined = undefined;
  private removedversions: string[] | undefined = undefined;
  private updatedhead = false;
  private updatedrefs: string[] | undefined = undefined;
  private warnings: string[] | undefined = undefined;
  private wasdryrun = false;
  getLastreplacement(): string { return this.lastreplacement; }
  setLastreplacement(v: string): void { this.lastreplacement = v; }
  getRemovedexchangesList(): ProtoVersionExchange[] { return (this.removedexchanges ??= []); }
  setRemovedexchangesList(v: ProtoVersionExchange[]): void { this.removedexchanges = v; }
  addRemovedexchanges(v: ProtoVersionExchange): void { this.getRemovedexchangesList().push(v); }
  clearRemovedexchangesList(): void { this.removedexchanges = undefined; }
  getRemovedversionsList(): string[] { return (this.removedversions ??= []); }
  setRemovedversionsList(v: string[]): void { this.removedversions = v; }
  addRemovedversions(v: string): void { this.getRemovedversionsList().push(v); }
  clearRemovedversionsList(): void { this.removedversions = undefined; }
  getUpdatedhead(): boolean { return this.updatedhead; }
  setUpdatedhead(v: boolean): void { this.updatedhead = v; }
  getUpdatedrefsList(): string[] { return (this.updatedrefs ??= []); }
  setUpdatedrefsList(v: string[]): void { this.updatedrefs = v; }
  addUpdatedrefs(v: string): void { this.getUpdatedrefsList().push(v); }
  clearUpdatedrefsList(): void { this.updatedrefs = undefined; }
  getWarningsList(): string[] { return (this.warnings ??= []); }
  setWarningsList(v: string[]): void { this.warnings = v; }
  addWarnings(v: string): void { this.getWarningsList().push(v); }
  clearWarningsList(): void { this.warnings = undefined; }
  getWasdryrun(): boolean { return this.wasdryrun; }
  setWasdryrun(v: boolean): void { this.wasdryrun = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoRemoveResult { return ProtoRemoveResult.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoRemoveResult()): ProtoRemoveResult {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.lastreplacement = r.string(); break;
        case 18: m.addRemovedexchanges(r.record(ProtoVersionExchange)); break;
        case 26: m.addRemovedversions(r.string()); break;
        case 32: m.updatedhead = r.bool(); break;
        case 42: m.addUpdatedrefs(r.string()); break;
        case 50: m.addWarnings(r.string()); break;
        case 56: m.wasdryrun = r.bool(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.lastreplacement) w.uint32(10).string(this.lastreplacement);
    if (this.removedexchanges) for (const v of this.removedexchanges) w.record(18, v);
    if (this.removedversions) for (const v of this.removedversions) w.uint32(26).string(v);
    if (this.updatedhead) w.uint32(32).bool(this.updatedhead);
    if (this.updatedrefs) for (const v of this.updatedrefs) w.uint32(42).string(v);
    if (this.warnings) for (const v of this.warnings) w.uint32(50).string(v);
    if (this.wasdryrun) w.uint32(56).bool(this.wasdryrun);
  }
  toObject(): ObjectForm {
    return {
      lastreplacement: this.lastreplacement,
      removedexchangesList: this.getRemovedexchangesList().map((v) => v.toObject()),
      removedversionsList: this.getRemovedversionsList().slice(),
      updatedhead: this.updatedhead,
      updatedrefsList: this.getUpdatedrefsList().slice(),
      warningsList: this.getWarningsList().slice(),
      wasdryrun: this.wasdryrun,
    };
  }
}

export class ProtoRename {
  static readonly typeName = 'ProtoRename';
  private from = '';
  private to = '';
  getFrom(): string { return this.from; }
  setFrom(v: string): void { this.from = v; }
  getTo(): string { return this.to; }
  setTo(v: string): void { this.to = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoRename { return ProtoRename.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoRename()): ProtoRename {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.from = r.string(); break;
        case 18: m.to = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.from) w.uint32(10).string(this.from);
    if (this.to) w.uint32(18).string(this.to);
  }
  toObject(): ObjectForm {
    return {
      from: this.from,
      to: this.to,
    };
  }
}

export class ProtoRepository {
  static readonly typeName = 'ProtoRepository';
  private commondir = '';
  private experimentdir = '';
  private info: ProtoInfo | undefined = undefined;
  private odb = '';
  private workdir = '';
  getCommondir(): string { return this.commondir; }
  setCommondir(v: string): void { this.commondir = v; }
  getExperimentdir(): string { return this.experimentdir; }
  setExperimentdir(v: string): void { this.experimentdir = v; }
  getInfo(): ProtoInfo | undefined { return this.info; }
  setInfo(v: ProtoInfo | undefined): void { this.info = v; }
  hasInfo(): boolean { return this.info !== undefined; }
  clearInfo(): void { this.info = undefined; }
  getOdb(): string { return this.odb; }
  setOdb(v: string): void { this.odb = v; }
  getWorkdir(): string { return this.workdir; }
  setWorkdir(v: string): void { this.workdir = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoRepository { return ProtoRepository.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoRepository()): ProtoRepository {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.commondir = r.string(); break;
        case 18: m.experimentdir = r.string(); break;
        case 26: m.info = r.record(ProtoInfo); break;
        case 34: m.odb = r.string(); break;
        case 42: m.workdir = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.commondir) w.uint32(10).string(this.commondir);
    if (this.experimentdir) w.uint32(18).string(this.experimentdir);
    if (this.info) w.record(26, this.info);
    if (this.odb) w.uint32(34).string(this.odb);
    if (this.workdir) w.uint32(42).string(this.workdir);
  }
  toObject(): ObjectForm {
    return {
      commondir: this.commondir,
      experimentdir: this.experimentdir,
      info: this.info?.toObject(),
      odb: this.odb,
      workdir: this.workdir,
    };
  }
}

export class ProtoRestoreInfo {
  static readonly typeName = 'ProtoRestoreInfo';
  private origin = '';
  private revision = 0;
  getOrigin(): string { return this.origin; }
  setOrigin(v: string): void { this.origin = v; }
  getRevision(): number { return this.revision; }
  setRevision(v: number): void { this.revision = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoRestoreInfo { return ProtoRestoreInfo.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoRestoreInfo()): ProtoRestoreInfo {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.origin = r.string(); break;
        case 16: m.revision = r.int64Number(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.origin) w.uint32(10).string(this.origin);
    if (this.revision) w.uint32(16).int64Number(this.revision);
  }
  toObject(): ObjectForm {
    return {
      origin: this.origin,
      revision: this.revision,
    };
  }
}

export class ProtoRestoreVersionResult {
  static readonly typeName = 'ProtoRestoreVersionResult';
  private op = 0;
  getOp(): number { return this.op; }
  setOp(v: number): void { this.op = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoRestoreVersionResult { return ProtoRestoreVersionResult.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoRestoreVersionResult()): ProtoRestoreVersionResult {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 8: m.op = r.int32(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.op) w.uint32(8).int32(this.op);
  }
  toObject(): ObjectForm {
    return {
      op: this.op,
    };
  }
}

export class ProtoSkippedFileResponse {
  static readonly typeName = 'ProtoSkippedFileResponse';
  private path = '';
  private reason = 0;
  getPath(): string { return this.path; }
  setPath(v: string): void { this.path = v; }
  getReason(): number { return this.reason; }
  setReason(v: number): void { this.reason = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoSkippedFileResponse { return ProtoSkippedFileResponse.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoSkippedFileResponse()): ProtoSkippedFileResponse {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.path = r.string(); break;
        case 16: m.reason = r.int64Number(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.path) w.uint32(10).string(this.path);
    if (this.reason) w.uint32(16).int64Number(this.reason);
  }
  toObject(): ObjectForm {
    return {
      path: this.path,
      reason: this.reason,
    };
  }
}

export class ProtoStageFolder {
  static readonly typeName = 'ProtoStageFolder';
  private name = '';
  getName(): string { return this.name; }
  setName(v: string): void { this.name = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoStageFolder { return ProtoStageFolder.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoStageFolder()): ProtoStageFolder {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.name = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.name) w.uint32(10).string(this.name);
  }
  toObject(): ObjectForm {
    return {
      name: this.name,
    };
  }
}

export class ProtoStatusDelta {
  static readonly typeName = 'ProtoStatusDelta';
  private headtostage: ProtoStatusDeltaInfo | undefined = undefined;
  private restoreinfo: ProtoRestoreInfo | undefined = undefined;
  private stagetoworkdir: ProtoStatusDeltaInfo | undefined = undefined;
  getHeadtostage(): ProtoStatusDeltaInfo | undefined { return this.headtostage; }
  setHeadtostage(v: ProtoStatusDeltaInfo | undefined): void { this.headtostage = v; }
  hasHeadtostage(): boolean { return this.headtostage !== undefined; }
  clearHeadtostage(): void { this.headtostage = undefined; }
  getRestoreinfo(): ProtoRestoreInfo | undefined { return this.restoreinfo; }
  setRestoreinfo(v: ProtoRestoreInfo | undefined): void { this.restoreinfo = v; }
  hasRestoreinfo(): boolean { return this.restoreinfo !== undefined; }
  clearRestoreinfo(): void { this.restoreinfo = undefined; }
  getStagetoworkdir(): ProtoStatusDeltaInfo | undefined { return this.stagetoworkdir; }
  setStagetoworkdir(v: ProtoStatusDeltaInfo | undefined): void { this.stagetoworkdir = v; }
  hasStagetoworkdir(): boolean { return this.stagetoworkdir !== undefined; }
  clearStagetoworkdir(): void { this.stagetoworkdir = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoStatusDelta { return ProtoStatusDelta.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoStatusDelta()): ProtoStatusDelta {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.headtostage = r.record(ProtoStatusDeltaInfo); break;
        case 18: m.restoreinfo = r.record(ProtoRestoreInfo); break;
        case 26: m.stagetoworkdir = r.record(ProtoStatusDeltaInfo); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.headtostage) w.record(10, this.headtostage);
    if (this.restoreinfo) w.record(18, this.restoreinfo);
    if (this.stagetoworkdir) w.record(26, this.stagetoworkdir);
  }
  toObject(): ObjectForm {
    return {
      headtostage: this.headtostage?.toObject(),
      restoreinfo: this.restoreinfo?.toObject(),
      stagetoworkdir: this.stagetoworkdir?.toObject(),
    };
  }
}

export class ProtoStatusDeltaInfo {
  static readonly typeName = 'ProtoStatusDeltaInfo';
  private mode = 0;
  private mtime = 0;
  private nodeid = 0;
  private size = 0;
  private symlink = '';
  private type = '';
  getMode(): number { return this.mode; }
  setMode(v: number): void { this.mode = v; }
  getMtime(): number { return this.mtime; }
  setMtime(v: number): void { this.mtime = v; }
  getNodeid(): number { return this.nodeid; }
  setNodeid(v: number): void { this.nodeid = v; }
  getSize(): number { return this.size; }
  setSize(v: number): void { this.size = v; }
  getSymlink(): string { return this.symlink; }
  setSymlink(v: string): void { this.symlink = v; }
  getType(): string { return this.type; }
  setType(v: string): void { this.type = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoStatusDeltaInfo { return ProtoStatusDeltaInfo.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoStatusDeltaInfo()): ProtoStatusDeltaInfo {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 8: m.mode = r.int64Number(); break;
        case 16: m.mtime = r.int64Number(); break;
        case 24: m.nodeid = r.uint64Number(); break;
        case 32: m.size = r.int64Number(); break;
        case 42: m.symlink = r.string(); break;
        case 58: m.type = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.mode) w.uint32(8).int64Number(this.mode);
    if (this.mtime) w.uint32(16).int64Number(this.mtime);
    if (this.nodeid) w.uint32(24).uint64Number(this.nodeid);
    if (this.size) w.uint32(32).int64Number(this.size);
    if (this.symlink) w.uint32(42).string(this.symlink);
    if (this.type) w.uint32(58).string(this.type);
  }
  toObject(): ObjectForm {
    return {
      mode: this.mode,
      mtime: this.mtime,
      nodeid: this.nodeid,
      size: this.size,
      symlink: this.symlink,
      type: this.type,
    };
  }
}

export class ProtoStatusItem {
  static readonly typeName = 'ProtoStatusItem';
  private path = '';
  private status = 0;
  private statusdelta: ProtoStatusDelta | undefined = undefined;
  getPath(): string { return this.path; }
  setPath(v: string): void { this.path = v; }
  getStatus(): number { return this.status; }
  setStatus(v: number): void { this.status = v; }
  getStatusdelta(): ProtoStatusDelta | undefined { return this.statusdelta; }
  setStatusdelta(v: ProtoStatusDelta | undefined): void { this.statusdelta = v; }
  hasStatusdelta(): boolean { return this.statusdelta !== undefined; }
  clearStatusdelta(): void { this.statusdelta = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoStatusItem { return ProtoStatusItem.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoStatusItem()): ProtoStatusItem {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.path = r.string(); break;
        case 16: m.status = r.int32(); break;
        case 26: m.statusdelta = r.sharedRecord(ProtoStatusDelta); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.path) w.uint32(10).string(this.path);
    if (this.status) w.uint32(16).int32(this.status);
    if (this.statusdelta) w.record(26, this.statusdelta);
  }
  toObject(): ObjectForm {
    return {
      path: this.path,
      status: this.status,
      statusdelta: this.statusdelta?.toObject(),
    };
  }
}

export class ProtoStorageArea {
  static readonly typeName = 'ProtoStorageArea';
  private bytes = 0;
  private count = 0;
  private name = '';
  private note = '';
  private path = '';
  private reclaimable = 0;
  private reclaimablecount = 0;
  getBytes(): number { return this.bytes; }
  setBytes(v: number): void { this.bytes = v; }
  getCount(): number { return this.count; }
  setCount(v: number): void { this.count = v; }
  getName(): string { return this.name; }
  setName(v: string): void { this.name = v; }
  getNote(): string { return this.note; }
  setNote(v: string): void { this.note = v; }
  getPath(): string { return this.path; }
  setPath(v: string): void { this.path = v; }
  getReclaimable(): number { return this.reclaimable; }
  setReclaimable(v: number): void { this.reclaimable = v; }
  getReclaimablecount(): number { return this.reclaimablecount; }
  setReclaimablecount(v: number): void { this.reclaimablecount = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoStorageArea { return ProtoStorageArea.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoStorageArea()): ProtoStorageArea {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 8: m.bytes = r.int64Number(); break;
        case 16: m.count = r.int64Number(); break;
        case 26: m.name = r.string(); break;
        case 34: m.note = r.string(); break;
        case 42: m.path = r.string(); break;
        case 48: m.reclaimable = r.int64Number(); break;
        case 56: m.reclaimablecount = r.int64Number(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.bytes) w.uint32(8).int64Number(this.bytes);
    if (this.count) w.uint32(16).int64Number(this.count);
    if (this.name) w.uint32(26).string(this.name);
    if (this.note) w.uint32(34).string(this.note);
    if (this.path) w.uint32(42).string(this.path);
    if (this.reclaimable) w.uint32(48).int64Number(this.reclaimable);
    if (this.reclaimablecount) w.uint32(56).int64Number(this.reclaimablecount);
  }
  toObject(): ObjectForm {
    return {
      bytes: this.bytes,
      count: this.count,
      name: this.name,
      note: this.note,
      path: this.path,
      reclaimable: this.reclaimable,
      reclaimablecount: this.reclaimablecount,
    };
  }
}

export class ProtoStorageReport {
  static readonly typeName = 'ProtoStorageReport';
  private areas: ProtoStorageArea[] | undefined = undefined;
  private total = 0;
  getAreasList(): ProtoStorageArea[] { return (this.areas ??= []); }
  setAreasList(v: ProtoStorageArea[]): void { this.areas = v; }
  addAreas(v: ProtoStorageArea): void { this.getAreasList().push(v); }
  clearAreasList(): void { this.areas = undefined; }
  getTotal(): number { return this.total; }
  setTotal(v: number): void { this.total = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoStorageReport { return ProtoStorageReport.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoStorageReport()): ProtoStorageReport {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.addAreas(r.record(ProtoStorageArea)); break;
        case 16: m.total = r.int64Number(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.areas) for (const v of this.areas) w.record(10, v);
    if (this.total) w.uint32(16).int64Number(this.total);
  }
  toObject(): ObjectForm {
    return {
      areasList: this.getAreasList().map((v) => v.toObject()),
      total: this.total,
    };
  }
}

export class ProtoThumbnailResponse {
  static readonly typeName = 'ProtoThumbnailResponse';
  private blur = false;
  private cached = false;
  private depotfile = '';
  private fileabspath = '';
  private filerelpath = '';
  private rev = '';
  private thumb = false;
  private thumbext = '';
  getBlur(): boolean { return this.blur; }
  setBlur(v: boolean): void { this.blur = v; }
  getCached(): boolean { return this.cached; }
  setCached(v: boolean): void { this.cached = v; }
  getDepotfile(): string { return this.depotfile; }
  setDepotfile(v: string): void { this.depotfile = v; }
  getFileabspath(): string { return this.fileabspath; }
  setFileabspath(v: string): void { this.fileabspath = v; }
  getFilerelpath(): string { return this.filerelpath; }
  setFilerelpath(v: string): void { this.filerelpath = v; }
  getRev(): string { return this.rev; }
  setRev(v: string): void { this.rev = v; }
  getThumb(): boolean { return this.thumb; }
  setThumb(v: boolean): void { this.thumb = v; }
  getThumbext(): string { return this.thumbext; }
  setThumbext(v: string): void { this.thumbext = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoThumbnailResponse { return ProtoThumbnailResponse.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoThumbnailResponse()): ProtoThumbnailResponse {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 8: m.blur = r.bool(); break;
        case 16: m.cached = r.bool(); break;
        case 26: m.depotfile = r.string(); break;
        case 34: m.fileabspath = r.string(); break;
        case 42: m.filerelpath = r.string(); break;
        case 50: m.rev = r.string(); break;
        case 56: m.thumb = r.bool(); break;
        case 66: m.thumbext = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.blur) w.uint32(8).bool(this.blur);
    if (this.cached) w.uint32(16).bool(this.cached);
    if (this.depotfile) w.uint32(26).string(this.depotfile);
    if (this.fileabspath) w.uint32(34).string(this.fileabspath);
    if (this.filerelpath) w.uint32(42).string(this.filerelpath);
    if (this.rev) w.uint32(50).string(this.rev);
    if (this.thumb) w.uint32(56).bool(this.thumb);
    if (this.thumbext) w.uint32(66).string(this.thumbext);
  }
  toObject(): ObjectForm {
    return {
      blur: this.blur,
      cached: this.cached,
      depotfile: this.depotfile,
      fileabspath: this.fileabspath,
      filerelpath: this.filerelpath,
      rev: this.rev,
      thumb: this.thumb,
      thumbext: this.thumbext,
    };
  }
}

export class ProtoTrackedItem {
  static readonly typeName = 'ProtoTrackedItem';
  private path = '';
  private pathspec = '';
  getPath(): string { return this.path; }
  setPath(v: string): void { this.path = v; }
  getPathspec(): string { return this.pathspec; }
  setPathspec(v: string): void { this.pathspec = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoTrackedItem { return ProtoTrackedItem.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoTrackedItem()): ProtoTrackedItem {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.path = r.string(); break;
        case 18: m.pathspec = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.path) w.uint32(10).string(this.path);
    if (this.pathspec) w.uint32(18).string(this.pathspec);
  }
  toObject(): ObjectForm {
    return {
      path: this.path,
      pathspec: this.pathspec,
    };
  }
}

export class ProtoUnrecognizedObject {
  static readonly typeName = 'ProtoUnrecognizedObject';
  private bytes = 0;
  private path = '';
  getBytes(): number { return this.bytes; }
  setBytes(v: number): void { this.bytes = v; }
  getPath(): string { return this.path; }
  setPath(v: string): void { this.path = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoUnrecognizedObject { return ProtoUnrecognizedObject.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoUnrecognizedObject()): ProtoUnrecognizedObject {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 8: m.bytes = r.int64Number(); break;
        case 18: m.path = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.bytes) w.uint32(8).int64Number(this.bytes);
    if (this.path) w.uint32(18).string(this.path);
  }
  toObject(): ObjectForm {
    return {
      bytes: this.bytes,
      path: this.path,
    };
  }
}

export class ProtoVersion {
  static readonly typeName = 'ProtoVersion';
  private agentdata: Map<string, string> | undefined = undefined;
  private date = 0;
  private hash = '';
  private items: Map<string, ProtoVersionItem> | undefined = undefined;
  private labels: string[] | undefined = undefined;
  private message = '';
  private userdata: Map<string, string> | undefined = undefined;
  getAgentdataMap(): Map<string, string> { return (this.agentdata ??= new Map()); }
  clearAgentdataMap(): void { this.agentdata = undefined; }
  getDate(): number { return this.date; }
  setDate(v: number): void { this.date = v; }
  getHash(): string { return this.hash; }
  setHash(v: string): void { this.hash = v; }
  getItemsMap(): Map<string, ProtoVersionItem> { return (this.items ??= new Map()); }
  clearItemsMap(): void { this.items = undefined; }
  getLabelsList(): string[] { return (this.labels ??= []); }
  setLabelsList(v: string[]): void { this.labels = v; }
  addLabels(v: string): void { this.getLabelsList().push(v); }
  clearLabelsList(): void { this.labels = undefined; }
  getMessage(): string { return this.message; }
  setMessage(v: string): void { this.message = v; }
  getUserdataMap(): Map<string, string> { return (this.userdata ??= new Map()); }
  clearUserdataMap(): void { this.userdata = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoVersion { return ProtoVersion.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoVersion()): ProtoVersion {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: r.textEntry(m.getAgentdataMap()); break;
        case 16: m.date = r.int64Number(); break;
        case 26: m.hash = r.string(); break;
        case 34: r.recordEntry(m.getItemsMap(), ProtoVersionItem); break;
        case 42: m.addLabels(r.string()); break;
        case 50: m.message = r.string(); break;
        case 58: r.textEntry(m.getUserdataMap()); break;
        default: r.skipField(tag);
      }
    }
    if (m.agentdata) m.agentdata = inKeyOrder(m.agentdata);
    if (m.items) m.items = inKeyOrder(m.items);
    if (m.userdata) m.userdata = inKeyOrder(m.userdata);
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.agentdata) w.textMap(10, this.agentdata);
    if (this.date) w.uint32(16).int64Number(this.date);
    if (this.hash) w.uint32(26).string(this.hash);
    if (this.items) w.recordMap(34, this.items);
    if (this.labels) for (const v of this.labels) w.uint32(42).string(v);
    if (this.message) w.uint32(50).string(this.message);
    if (this.userdata) w.textMap(58, this.userdata);
  }
  toObject(): ObjectForm {
    return {
      agentdataMap: Array.from(inKeyOrder(this.getAgentdataMap())),
      date: this.date,
      hash: this.hash,
      itemsMap: Array.from(inKeyOrder(this.getItemsMap()), ([k, v]) => [k, v.toObject()]),
      labelsList: this.getLabelsList().slice(),
      message: this.message,
      userdataMap: Array.from(inKeyOrder(this.getUserdataMap())),
    };
  }
}

export class ProtoVersionExchange {
  static readonly typeName = 'ProtoVersionExchange';
  private change = '';
  private exchangetype = 0;
  private hash = '';
  getChange(): string { return this.change; }
  setChange(v: string): void { this.change = v; }
  getExchangetype(): number { return this.exchangetype; }
  setExchangetype(v: number): void { this.exchangetype = v; }
  getHash(): string { return this.hash; }
  setHash(v: string): void { this.hash = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoVersionExchange { return ProtoVersionExchange.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoVersionExchange()): ProtoVersionExchange {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.change = r.string(); break;
        case 16: m.exchangetype = r.int32(); break;
        case 26: m.hash = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.change) w.uint32(10).string(this.change);
    if (this.exchangetype) w.uint32(16).int32(this.exchangetype);
    if (this.hash) w.uint32(26).string(this.hash);
  }
  toObject(): ObjectForm {
    return {
      change: this.change,
      exchangetype: this.exchangetype,
      hash: this.hash,
    };
  }
}

export class ProtoVersionItem {
  static readonly typeName = 'ProtoVersionItem';
  private agentdata: Map<string, string> | undefined = undefined;
  private hash = '';
  private labels: string[] | undefined = undefined;
  private path = '';
  private revision = 0;
  private stats: ProtoVersionStats | undefined = undefined;
  private symlink = '';
  private type = '';
  private userdata: Map<string, string> | undefined = undefined;
  getAgentdataMap(): Map<string, string> { return (this.agentdata ??= new Map()); }
  clearAgentdataMap(): void { this.agentdata = undefined; }
  getHash(): string { return this.hash; }
  setHash(v: string): void { this.hash = v; }
  getLabelsList(): string[] { return (this.labels ??= []); }
  setLabelsList(v: string[]): void { this.labels = v; }
  addLabels(v: string): void { this.getLabelsList().push(v); }
  clearLabelsList(): void { this.labels = undefined; }
  getPath(): string { return this.path; }
  setPath(v: string): void { this.path = v; }
  getRevision(): number { return this.revision; }
  setRevision(v: number): void { this.revision = v; }
  getStats(): ProtoVersionStats | undefined { return this.stats; }
  setStats(v: ProtoVersionStats | undefined): void { this.stats = v; }
  hasStats(): boolean { return this.stats !== undefined; }
  clearStats(): void { this.stats = undefined; }
  getSymlink(): string { return this.symlink; }
  setSymlink(v: string): void { this.symlink = v; }
  getType(): string { return this.type; }
  setType(v: string): void { this.type = v; }
  getUserdataMap(): Map<string, string> { return (this.userdata ??= new Map()); }
  clearUserdataMap(): void { this.userdata = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoVersionItem { return ProtoVersionItem.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoVersionItem()): ProtoVersionItem {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: r.textEntry(m.getAgentdataMap()); break;
        case 18: m.hash = r.string(); break;
        case 26: m.addLabels(r.string()); break;
        case 34: m.path = r.string(); break;
        case 40: m.revision = r.int64Number(); break;
        case 50: m.stats = r.record(ProtoVersionStats); break;
        case 58: m.symlink = r.string(); break;
        case 66: m.type = r.string(); break;
        case 74: r.textEntry(m.getUserdataMap()); break;
        default: r.skipField(tag);
      }
    }
    if (m.agentdata) m.agentdata = inKeyOrder(m.agentdata);
    if (m.userdata) m.userdata = inKeyOrder(m.userdata);
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.agentdata) w.textMap(10, this.agentdata);
    if (this.hash) w.uint32(18).string(this.hash);
    if (this.labels) for (const v of this.labels) w.uint32(26).string(v);
    if (this.path) w.uint32(34).string(this.path);
    if (this.revision) w.uint32(40).int64Number(this.revision);
    if (this.stats) w.record(50, this.stats);
    if (this.symlink) w.uint32(58).string(this.symlink);
    if (this.type) w.uint32(66).string(this.type);
    if (this.userdata) w.textMap(74, this.userdata);
  }
  toObject(): ObjectForm {
    return {
      agentdataMap: Array.from(inKeyOrder(this.getAgentdataMap())),
      hash: this.hash,
      labelsList: this.getLabelsList().slice(),
      path: this.path,
      revision: this.revision,
      stats: this.stats?.toObject(),
      symlink: this.symlink,
      type: this.type,
      userdataMap: Array.from(inKeyOrder(this.getUserdataMap())),
    };
  }
}

export class ProtoVersionItemComparison {
  static readonly typeName = 'ProtoVersionItemComparison';
  private added: ProtoVersionItem[] | undefined = undefined;
  private modified: ProtoVersionItem[] | undefined = undefined;
  private modifiedpairs: ProtoVersionItemRenamed[] | undefined = undefined;
  private removed: ProtoVersionItem[] | undefined = undefined;
  private renamed: ProtoVersionItemRenamed[] | undefined = undefined;
  private untouched: ProtoVersionItem[] | undefined = undefined;
  getAddedList(): ProtoVersionItem[] { return (this.added ??= []); }
  setAddedList(v: ProtoVersionItem[]): void { this.added = v; }
  addAdded(v: ProtoVersionItem): void { this.getAddedList().push(v); }
  clearAddedList(): void { this.added = undefined; }
  getModifiedList(): ProtoVersionItem[] { return (this.modified ??= []); }
  setModifiedList(v: ProtoVersionItem[]): void { this.modified = v; }
  addModified(v: ProtoVersionItem): void { this.getModifiedList().push(v); }
  clearModifiedList(): void { this.modified = undefined; }
  getModifiedpairsList(): ProtoVersionItemRenamed[] { return (this.modifiedpairs ??= []); }
  setModifiedpairsList(v: ProtoVersionItemRenamed[]): void { this.modifiedpairs = v; }
  addModifiedpairs(v: ProtoVersionItemRenamed): void { this.getModifiedpairsList().push(v); }
  clearModifiedpairsList(): void { this.modifiedpairs = undefined; }
  getRemovedList(): ProtoVersionItem[] { return (this.removed ??= []); }
  setRemovedList(v: ProtoVersionItem[]): void { this.removed = v; }
  addRemoved(v: ProtoVersionItem): void { this.getRemovedList().push(v); }
  clearRemovedList(): void { this.removed = undefined; }
  getRenamedList(): ProtoVersionItemRenamed[] { return (this.renamed ??= []); }
  setRenamedList(v: ProtoVersionItemRenamed[]): void { this.renamed = v; }
  addRenamed(v: ProtoVersionItemRenamed): void { this.getRenamedList().push(v); }
  clearRenamedList(): void { this.renamed = undefined; }
  getUntouchedList(): ProtoVersionItem[] { return (this.untouched ??= []); }
  setUntouchedList(v: ProtoVersionItem[]): void { this.untouched = v; }
  addUntouched(v: ProtoVersionItem): void { this.getUntouchedList().push(v); }
  clearUntouchedList(): void { this.untouched = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoVersionItemComparison { return ProtoVersionItemComparison.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoVersionItemComparison()): ProtoVersionItemComparison {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.addAdded(r.record(ProtoVersionItem)); break;
        case 18: m.addModified(r.record(ProtoVersionItem)); break;
        case 26: m.addModifiedpairs(r.record(ProtoVersionItemRenamed)); break;
        case 34: m.addRemoved(r.record(ProtoVersionItem)); break;
        case 42: m.addRenamed(r.record(ProtoVersionItemRenamed)); break;
        case 50: m.addUntouched(r.record(ProtoVersionItem)); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.added) for (const v of this.added) w.record(10, v);
    if (this.modified) for (const v of this.modified) w.record(18, v);
    if (this.modifiedpairs) for (const v of this.modifiedpairs) w.record(26, v);
    if (this.removed) for (const v of this.removed) w.record(34, v);
    if (this.renamed) for (const v of this.renamed) w.record(42, v);
    if (this.untouched) for (const v of this.untouched) w.record(50, v);
  }
  toObject(): ObjectForm {
    return {
      addedList: this.getAddedList().map((v) => v.toObject()),
      modifiedList: this.getModifiedList().map((v) => v.toObject()),
      modifiedpairsList: this.getModifiedpairsList().map((v) => v.toObject()),
      removedList: this.getRemovedList().map((v) => v.toObject()),
      renamedList: this.getRenamedList().map((v) => v.toObject()),
      untouchedList: this.getUntouchedList().map((v) => v.toObject()),
    };
  }
}

export class ProtoVersionItemRenamed {
  static readonly typeName = 'ProtoVersionItemRenamed';
  private from: ProtoVersionItem | undefined = undefined;
  private to: ProtoVersionItem | undefined = undefined;
  getFrom(): ProtoVersionItem | undefined { return this.from; }
  setFrom(v: ProtoVersionItem | undefined): void { this.from = v; }
  hasFrom(): boolean { return this.from !== undefined; }
  clearFrom(): void { this.from = undefined; }
  getTo(): ProtoVersionItem | undefined { return this.to; }
  setTo(v: ProtoVersionItem | undefined): void { this.to = v; }
  hasTo(): boolean { return this.to !== undefined; }
  clearTo(): void { this.to = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoVersionItemRenamed { return ProtoVersionItemRenamed.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoVersionItemRenamed()): ProtoVersionItemRenamed {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.from = r.record(ProtoVersionItem); break;
        case 18: m.to = r.record(ProtoVersionItem); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.from) w.record(10, this.from);
    if (this.to) w.record(18, this.to);
  }
  toObject(): ObjectForm {
    return {
      from: this.from?.toObject(),
      to: this.to?.toObject(),
    };
  }
}

export class ProtoVersionReachabilityPath {
  static readonly typeName = 'ProtoVersionReachabilityPath';
  private experimentid = '';
  private experimentlabel = '';
  private experimentname = '';
  private lineage: string[] | undefined = undefined;
  getExperimentid(): string { return this.experimentid; }
  setExperimentid(v: string): void { this.experimentid = v; }
  getExperimentlabel(): string { return this.experimentlabel; }
  setExperimentlabel(v: string): void { this.experimentlabel = v; }
  getExperimentname(): string { return this.experimentname; }
  setExperimentname(v: string): void { this.experimentname = v; }
  getLineageList(): string[] { return (this.lineage ??= []); }
  setLineageList(v: string[]): void { this.lineage = v; }
  addLineage(v: string): void { this.getLineageList().push(v); }
  clearLineageList(): void { this.lineage = undefined; }
  static deserializeBinary(bytes: Uint8Array): ProtoVersionReachabilityPath { return ProtoVersionReachabilityPath.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoVersionReachabilityPath()): ProtoVersionReachabilityPath {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.experimentid = r.string(); break;
        case 18: m.experimentlabel = r.string(); break;
        case 26: m.experimentname = r.string(); break;
        case 34: m.addLineage(r.string()); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.experimentid) w.uint32(10).string(this.experimentid);
    if (this.experimentlabel) w.uint32(18).string(this.experimentlabel);
    if (this.experimentname) w.uint32(26).string(this.experimentname);
    if (this.lineage) for (const v of this.lineage) w.uint32(34).string(v);
  }
  toObject(): ObjectForm {
    return {
      experimentid: this.experimentid,
      experimentlabel: this.experimentlabel,
      experimentname: this.experimentname,
      lineageList: this.getLineageList().slice(),
    };
  }
}

export class ProtoVersionStats {
  static readonly typeName = 'ProtoVersionStats';
  private mtime = 0;
  private size = 0;
  getMtime(): number { return this.mtime; }
  setMtime(v: number): void { this.mtime = v; }
  getSize(): number { return this.size; }
  setSize(v: number): void { this.size = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoVersionStats { return ProtoVersionStats.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoVersionStats()): ProtoVersionStats {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 8: m.mtime = r.int64Number(); break;
        case 16: m.size = r.int64Number(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.mtime) w.uint32(8).int64Number(this.mtime);
    if (this.size) w.uint32(16).int64Number(this.size);
  }
  toObject(): ObjectForm {
    return {
      mtime: this.mtime,
      size: this.size,
    };
  }
}

export class ProtoWorkspace {
  static readonly typeName = 'ProtoWorkspace';
  private name = '';
  getName(): string { return this.name; }
  setName(v: string): void { this.name = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoWorkspace { return ProtoWorkspace.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoWorkspace()): ProtoWorkspace {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.name = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.name) w.uint32(10).string(this.name);
  }
  toObject(): ObjectForm {
    return {
      name: this.name,
    };
  }
}

export class ProtoXQChangeFileResponse {
  static readonly typeName = 'ProtoXQChangeFileResponse';
  private action = '';
  private depotfile = '';
  private digest = '';
  private filesize = '';
  private rev = '';
  private type = '';
  getAction(): string { return this.action; }
  setAction(v: string): void { this.action = v; }
  getDepotfile(): string { return this.depotfile; }
  setDepotfile(v: string): void { this.depotfile = v; }
  getDigest(): string { return this.digest; }
  setDigest(v: string): void { this.digest = v; }
  getFilesize(): string { return this.filesize; }
  setFilesize(v: string): void { this.filesize = v; }
  getRev(): string { return this.rev; }
  setRev(v: string): void { this.rev = v; }
  getType(): string { return this.type; }
  setType(v: string): void { this.type = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoXQChangeFileResponse { return ProtoXQChangeFileResponse.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoXQChangeFileResponse()): ProtoXQChangeFileResponse {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.action = r.string(); break;
        case 18: m.depotfile = r.string(); break;
        case 26: m.digest = r.string(); break;
        case 34: m.filesize = r.string(); break;
        case 42: m.rev = r.string(); break;
        case 50: m.type = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.action) w.uint32(10).string(this.action);
    if (this.depotfile) w.uint32(18).string(this.depotfile);
    if (this.digest) w.uint32(26).string(this.digest);
    if (this.filesize) w.uint32(34).string(this.filesize);
    if (this.rev) w.uint32(42).string(this.rev);
    if (this.type) w.uint32(50).string(this.type);
  }
  toObject(): ObjectForm {
    return {
      action: this.action,
      depotfile: this.depotfile,
      digest: this.digest,
      filesize: this.filesize,
      rev: this.rev,
      type: this.type,
    };
  }
}

export class ProtoXQChangesResponse {
  static readonly typeName = 'ProtoXQChangesResponse';
  private change = '';
  private changetype = '';
  private client = '';
  private desc = '';
  private ispromoted = false;
  private isshelved = false;
  private oldchange = '';
  private path = '';
  private status = '';
  private time = '';
  private user = '';
  getChange(): string { return this.change; }
  setChange(v: string): void { this.change = v; }
  getChangetype(): string { return this.changetype; }
  setChangetype(v: string): void { this.changetype = v; }
  getClient(): string { return this.client; }
  setClient(v: string): void { this.client = v; }
  getDesc(): string { return this.desc; }
  setDesc(v: string): void { this.desc = v; }
  getIspromoted(): boolean { return this.ispromoted; }
  setIspromoted(v: boolean): void { this.ispromoted = v; }
  getIsshelved(): boolean { return this.isshelved; }
  setIsshelved(v: boolean): void { this.isshelved = v; }
  getOldchange(): string { return this.oldchange; }
  setOldchange(v: string): void { this.oldchange = v; }
  getPath(): string { return this.path; }
  setPath(v: string): void { this.path = v; }
  getStatus(): string { return this.status; }
  setStatus(v: string): void { this.status = v; }
  getTime(): string { return this.time; }
  setTime(v: string): void { this.time = v; }
  getUser(): string { return this.user; }
  setUser(v: string): void { this.user = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoXQChangesResponse { return ProtoXQChangesResponse.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoXQChangesResponse()): ProtoXQChangesResponse {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.change = r.string(); break;
        case 18: m.changetype = r.string(); break;
        case 26: m.client = r.string(); break;
        case 34: m.desc = r.string(); break;
        case 40: m.ispromoted = r.bool(); break;
        case 48: m.isshelved = r.bool(); break;
        case 58: m.oldchange = r.string(); break;
        case 66: m.path = r.string(); break;
        case 74: m.status = r.string(); break;
        case 82: m.time = r.string(); break;
        case 90: m.user = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.change) w.uint32(10).string(this.change);
    if (this.changetype) w.uint32(18).string(this.changetype);
    if (this.client) w.uint32(26).string(this.client);
    if (this.desc) w.uint32(34).string(this.desc);
    if (this.ispromoted) w.uint32(40).bool(this.ispromoted);
    if (this.isshelved) w.uint32(48).bool(this.isshelved);
    if (this.oldchange) w.uint32(58).string(this.oldchange);
    if (this.path) w.uint32(66).string(this.path);
    if (this.status) w.uint32(74).string(this.status);
    if (this.time) w.uint32(82).string(this.time);
    if (this.user) w.uint32(90).string(this.user);
  }
  toObject(): ObjectForm {
    return {
      change: this.change,
      changetype: this.changetype,
      client: this.client,
      desc: this.desc,
      ispromoted: this.ispromoted,
      isshelved: this.isshelved,
      oldchange: this.oldchange,
      path: this.path,
      status: this.status,
      time: this.time,
      user: this.user,
    };
  }
}

export class ProtoXQClientsResponse {
  static readonly typeName = 'ProtoXQClientsResponse';
  private access = '';
  private backup = '';
  private client = '';
  private description = '';
  private host = '';
  private lineend = '';
  private options = '';
  private owner = '';
  private root = '';
  private stream = '';
  private submitoptions = '';
  private type = '';
  private update = '';
  getAccess(): string { return this.access; }
  setAccess(v: string): void { this.access = v; }
  getBackup(): string { return this.backup; }
  setBackup(v: string): void { this.backup = v; }
  getClient(): string { return this.client; }
  setClient(v: string): void { this.client = v; }
  getDescription(): string { return this.description; }
  setDescription(v: string): void { this.description = v; }
  getHost(): string { return this.host; }
  setHost(v: string): void { this.host = v; }
  getLineend(): string { return this.lineend; }
  setLineend(v: string): void { this.lineend = v; }
  getOptions(): string { return this.options; }
  setOptions(v: string): void { this.options = v; }
  getOwner(): string { return this.owner; }
  setOwner(v: string): void { this.owner = v; }
  getRoot(): string { return this.root; }
  setRoot(v: string): void { this.root = v; }
  getStream(): string { return this.stream; }
  setStream(v: string): void { this.stream = v; }
  getSubmitoptions(): string { return this.submitoptions; }
  setSubmitoptions(v: string): void { this.submitoptions = v; }
  getType(): string { return this.type; }
  setType(v: string): void { this.type = v; }
  getUpdate(): string { return this.update; }
  setUpdate(v: string): void { this.update = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoXQClientsResponse { return ProtoXQClientsResponse.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoXQClientsResponse()): ProtoXQClientsResponse {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.access = r.string(); break;
        case 18: m.backup = r.string(); break;
        case 26: m.client = r.string(); break;
        case 34: m.description = r.string(); break;
        case 42: m.host = r.string(); break;
        case 50: m.lineend = r.string(); break;
        case 58: m.options = r.string(); break;
        case 66: m.owner = r.string(); break;
        case 74: m.root = r.string(); break;
        case 82: m.stream = r.string(); break;
        case 90: m.submitoptions = r.string(); break;
        case 98: m.type = r.string(); break;
        case 106: m.update = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.access) w.uint32(10).string(this.access);
    if (this.backup) w.uint32(18).string(this.backup);
    if (this.client) w.uint32(26).string(this.client);
    if (this.description) w.uint32(34).string(this.description);
    if (this.host) w.uint32(42).string(this.host);
    if (this.lineend) w.uint32(50).string(this.lineend);
    if (this.options) w.uint32(58).string(this.options);
    if (this.owner) w.uint32(66).string(this.owner);
    if (this.root) w.uint32(74).string(this.root);
    if (this.stream) w.uint32(82).string(this.stream);
    if (this.submitoptions) w.uint32(90).string(this.submitoptions);
    if (this.type) w.uint32(98).string(this.type);
    if (this.update) w.uint32(106).string(this.update);
  }
  toObject(): ObjectForm {
    return {
      access: this.access,
      backup: this.backup,
      client: this.client,
      description: this.description,
      host: this.host,
      lineend: this.lineend,
      options: this.options,
      owner: this.owner,
      root: this.root,
      stream: this.stream,
      submitoptions: this.submitoptions,
      type: this.type,
      update: this.update,
    };
  }
}

export class ProtoXQDepotResponse {
  static readonly typeName = 'ProtoXQDepotResponse';
  private depth = '';
  private desc = '';
  private map = '';
  private name = '';
  private time = '';
  private type = '';
  getDepth(): string { return this.depth; }
  setDepth(v: string): void { this.depth = v; }
  getDesc(): string { return this.desc; }
  setDesc(v: string): void { this.desc = v; }
  getMap(): string { return this.map; }
  setMap(v: string): void { this.map = v; }
  getName(): string { return this.name; }
  setName(v: string): void { this.name = v; }
  getTime(): string { return this.time; }
  setTime(v: string): void { this.time = v; }
  getType(): string { return this.type; }
  setType(v: string): void { this.type = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoXQDepotResponse { return ProtoXQDepotResponse.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoXQDepotResponse()): ProtoXQDepotResponse {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.depth = r.string(); break;
        case 18: m.desc = r.string(); break;
        case 26: m.map = r.string(); break;
        case 34: m.name = r.string(); break;
        case 42: m.time = r.string(); break;
        case 50: m.type = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.depth) w.uint32(10).string(this.depth);
    if (this.desc) w.uint32(18).string(this.desc);
    if (this.map) w.uint32(26).string(this.map);
    if (this.name) w.uint32(34).string(this.name);
    if (this.time) w.uint32(42).string(this.time);
    if (this.type) w.uint32(50).string(this.type);
  }
  toObject(): ObjectForm {
    return {
      depth: this.depth,
      desc: this.desc,
      map: this.map,
      name: this.name,
      time: this.time,
      type: this.type,
    };
  }
}

export class ProtoXQDirsResponse {
  static readonly typeName = 'ProtoXQDirsResponse';
  private dir = '';
  getDir(): string { return this.dir; }
  setDir(v: string): void { this.dir = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoXQDirsResponse { return ProtoXQDirsResponse.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoXQDirsResponse()): ProtoXQDirsResponse {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.dir = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.dir) w.uint32(10).string(this.dir);
  }
  toObject(): ObjectForm {
    return {
      dir: this.dir,
    };
  }
}

export class ProtoXQFileResponse {
  static readonly typeName = 'ProtoXQFileResponse';
  private action = '';
  private depotfile = '';
  private fileabspath = '';
  private filerelpath = '';
  private rev = '';
  private type = '';
  getAction(): string { return this.action; }
  setAction(v: string): void { this.action = v; }
  getDepotfile(): string { return this.depotfile; }
  setDepotfile(v: string): void { this.depotfile = v; }
  getFileabspath(): string { return this.fileabspath; }
  setFileabspath(v: string): void { this.fileabspath = v; }
  getFilerelpath(): string { return this.filerelpath; }
  setFilerelpath(v: string): void { this.filerelpath = v; }
  getRev(): string { return this.rev; }
  setRev(v: string): void { this.rev = v; }
  getType(): string { return this.type; }
  setType(v: string): void { this.type = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoXQFileResponse { return ProtoXQFileResponse.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoXQFileResponse()): ProtoXQFileResponse {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.action = r.string(); break;
        case 18: m.depotfile = r.string(); break;
        case 26: m.fileabspath = r.string(); break;
        case 34: m.filerelpath = r.string(); break;
        case 42: m.rev = r.string(); break;
        case 50: m.type = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.action) w.uint32(10).string(this.action);
    if (this.depotfile) w.uint32(18).string(this.depotfile);
    if (this.fileabspath) w.uint32(26).string(this.fileabspath);
    if (this.filerelpath) w.uint32(34).string(this.filerelpath);
    if (this.rev) w.uint32(42).string(this.rev);
    if (this.type) w.uint32(50).string(this.type);
  }
  toObject(): ObjectForm {
    return {
      action: this.action,
      depotfile: this.depotfile,
      fileabspath: this.fileabspath,
      filerelpath: this.filerelpath,
      rev: this.rev,
      type: this.type,
    };
  }
}

export class ProtoXQFstatResponse {
  static readonly typeName = 'ProtoXQFstatResponse';
  private action = '';
  private actionowner = '';
  private attributes: Map<string, string> | undefined = undefined;
  private change = '';
  private depotfile = '';
  private effectivecomponenttype = '';
  private fileabspath = '';
  private filerelpath = '';
  private haverev = '';
  private headaction = '';
  private headchange = '';
  private headmodtime = '';
  private headrev = '';
  private headtime = '';
  private headtype = '';
  private ismapped = false;
  private openattributes: Map<string, string> | undefined = undefined;
  private otherlock = false;
  private otheropens: ProtoXQFstatResponseOtherOpen[] | undefined = undefined;
  private ourlock = false;
  private pathpermissions = '';
  private pathsource = '';
  private pathtype = '';
  private type = '';
  private workrev = '';
  getAction(): string { return this.action; }
  setAction(v: string): void { this.action = v; }
  getActionowner(): string { return this.actionowner; }
  setActionowner(v: string): void { this.actionowner = v; }
  getAttributesMap(): Map<string, string> { return (this.attributes ??= new Map()); }
  clearAttributesMap(): void { this.attributes = undefined; }
  getChange(): string { return this.change; }
  setChange(v: string): void { this.change = v; }
  getDepotfile(): string { return this.depotfile; }
  setDepotfile(v: string): void { this.depotfile = v; }
  getEffectivecomponenttype(): string { return this.effectivecomponenttype; }
  setEffectivecomponenttype(v: string): void { this.effectivecomponenttype = v; }
  getFileabspath(): string { return this.fileabspath; }
  setFileabspath(v: string): void { this.fileabspath = v; }
  getFilerelpath(): string { return this.filerelpath; }
  setFilerelpath(v: string): void { this.filerelpath = v; }
  getHaverev(): string { return this.haverev; }
  setHaverev(v: string): void { this.haverev = v; }
  getHeadaction(): string { return this.headaction; }
  setHeadaction(v: string): void { this.headaction = v; }
  getHeadchange(): string { return this.headchange; }
  setHeadchange(v: string): void { this.headchange = v; }
  getHeadmodtime(): string { return this.headmodtime; }
  setHeadmodtime(v: string): void { this.headmodtime = v; }
  getHeadrev(): string { return this.headrev; }
  setHeadrev(v: string): void { this.headrev = v; }
  getHeadtime(): string { return this.headtime; }
  setHeadtime(v: string): void { this.headtime = v; }
  getHeadtype(): string { return this.headtype; }
  setHeadtype(v: string): void { this.headtype = v; }
  getIsmapped(): boolean { return this.ismapped; }
  setIsmapped(v: boolean): void { this.ismapped = v; }
  getOpenattributesMap(): Map<string, string> { return (this.openattributes ??= new Map()); }
  clearOpenattributesMap(): void { this.openattributes = undefined; }
  getOtherlock(): boolean { return this.otherlock; }
  setOtherlock(v: boolean): void { this.otherlock = v; }
  getOtheropensList(): ProtoXQFstatResponseOtherOpen[] { return (this.otheropens ??= []); }
  setOtheropensList(v: ProtoXQFstatResponseOtherOpen[]): void { this.otheropens = v; }
  addOtheropens(v: ProtoXQFstatResponseOtherOpen): void { this.getOtheropensList().push(v); }
  clearOtheropensList(): void { this.otheropens = undefined; }
  getOurlock(): boolean { return this.ourlock; }
  setOurlock(v: boolean): void { this.ourlock = v; }
  getPathpermissions(): string { return this.pathpermissions; }
  setPathpermissions(v: string): void { this.pathpermissions = v; }
  getPathsource(): string { return this.pathsource; }
  setPathsource(v: string): void { this.pathsource = v; }
  getPathtype(): string { return this.pathtype; }
  setPathtype(v: string): void { this.pathtype = v; }
  getType(): string { return this.type; }
  setType(v: string): void { this.type = v; }
  getWorkrev(): string { return this.workrev; }
  setWorkrev(v: string): void { this.workrev = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoXQFstatResponse { return ProtoXQFstatResponse.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoXQFstatResponse()): ProtoXQFstatResponse {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.action = r.string(); break;
        case 18: m.actionowner = r.string(); break;
        case 26: r.textEntry(m.getAttributesMap()); break;
        case 34: m.change = r.string(); break;
        case 42: m.depotfile = r.string(); break;
        case 50: m.effectivecomponenttype = r.string(); break;
        case 58: m.fileabspath = r.string(); break;
        case 66: m.filerelpath = r.string(); break;
        case 74: m.haverev = r.string(); break;
        case 82: m.headaction = r.string(); break;
        case 90: m.headchange = r.string(); break;
        case 98: m.headmodtime = r.string(); break;
        case 106: m.headrev = r.string(); break;
        case 114: m.headtime = r.string(); break;
        case 122: m.headtype = r.string(); break;
        case 128: m.ismapped = r.bool(); break;
        case 138: r.textEntry(m.getOpenattributesMap()); break;
        case 144: m.otherlock = r.bool(); break;
        case 154: m.addOtheropens(r.record(ProtoXQFstatResponseOtherOpen)); break;
        case 160: m.ourlock = r.bool(); break;
        case 170: m.pathpermissions = r.string(); break;
        case 178: m.pathsource = r.string(); break;
        case 186: m.pathtype = r.string(); break;
        case 194: m.type = r.string(); break;
        case 202: m.workrev = r.string(); break;
        default: r.skipField(tag);
      }
    }
    if (m.attributes) m.attributes = inKeyOrder(m.attributes);
    if (m.openattributes) m.openattributes = inKeyOrder(m.openattributes);
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.action) w.uint32(10).string(this.action);
    if (this.actionowner) w.uint32(18).string(this.actionowner);
    if (this.attributes) w.textMap(26, this.attributes);
    if (this.change) w.uint32(34).string(this.change);
    if (this.depotfile) w.uint32(42).string(this.depotfile);
    if (this.effectivecomponenttype) w.uint32(50).string(this.effectivecomponenttype);
    if (this.fileabspath) w.uint32(58).string(this.fileabspath);
    if (this.filerelpath) w.uint32(66).string(this.filerelpath);
    if (this.haverev) w.uint32(74).string(this.haverev);
    if (this.headaction) w.uint32(82).string(this.headaction);
    if (this.headchange) w.uint32(90).string(this.headchange);
    if (this.headmodtime) w.uint32(98).string(this.headmodtime);
    if (this.headrev) w.uint32(106).string(this.headrev);
    if (this.headtime) w.uint32(114).string(this.headtime);
    if (this.headtype) w.uint32(122).string(this.headtype);
    if (this.ismapped) w.uint32(128).bool(this.ismapped);
    if (this.openattributes) w.textMap(138, this.openattributes);
    if (this.otherlock) w.uint32(144).bool(this.otherlock);
    if (this.otheropens) for (const v of this.otheropens) w.record(154, v);
    if (this.ourlock) w.uint32(160).bool(this.ourlock);
    if (this.pathpermissions) w.uint32(170).string(this.pathpermissions);
    if (this.pathsource) w.uint32(178).string(this.pathsource);
    if (this.pathtype) w.uint32(186).string(this.pathtype);
    if (this.type) w.uint32(194).string(this.type);
    if (this.workrev) w.uint32(202).string(this.workrev);
  }
  toObject(): ObjectForm {
    return {
      action: this.action,
      actionowner: this.actionowner,
      attributesMap: Array.from(inKeyOrder(this.getAttributesMap())),
      change: this.change,
      depotfile: this.depotfile,
      effectivecomponenttype: this.effectivecomponenttype,
      fileabspath: this.fileabspath,
      filerelpath: this.filerelpath,
      haverev: this.haverev,
      headaction: this.headaction,
      headchange: this.headchange,
      headmodtime: this.headmodtime,
      headrev: this.headrev,
      headtime: this.headtime,
      headtype: this.headtype,
      ismapped: this.ismapped,
      openattributesMap: Array.from(inKeyOrder(this.getOpenattributesMap())),
      otherlock: this.otherlock,
      otheropensList: this.getOtheropensList().map((v) => v.toObject()),
      ourlock: this.ourlock,
      pathpermissions: this.pathpermissions,
      pathsource: this.pathsource,
      pathtype: this.pathtype,
      type: this.type,
      workrev: this.workrev,
    };
  }
}

export class ProtoXQFstatResponseOtherOpen {
  static readonly typeName = 'ProtoXQFstatResponseOtherOpen';
  private otheraction = '';
  private otherchange = '';
  private otherlock = '';
  private otheropen = '';
  getOtheraction(): string { return this.otheraction; }
  setOtheraction(v: string): void { this.otheraction = v; }
  getOtherchange(): string { return this.otherchange; }
  setOtherchange(v: string): void { this.otherchange = v; }
  getOtherlock(): string { return this.otherlock; }
  setOtherlock(v: string): void { this.otherlock = v; }
  getOtheropen(): string { return this.otheropen; }
  setOtheropen(v: string): void { this.otheropen = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoXQFstatResponseOtherOpen { return ProtoXQFstatResponseOtherOpen.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoXQFstatResponseOtherOpen()): ProtoXQFstatResponseOtherOpen {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.otheraction = r.string(); break;
        case 18: m.otherchange = r.string(); break;
        case 26: m.otherlock = r.string(); break;
        case 34: m.otheropen = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.otheraction) w.uint32(10).string(this.otheraction);
    if (this.otherchange) w.uint32(18).string(this.otherchange);
    if (this.otherlock) w.uint32(26).string(this.otherlock);
    if (this.otheropen) w.uint32(34).string(this.otheropen);
  }
  toObject(): ObjectForm {
    return {
      otheraction: this.otheraction,
      otherchange: this.otherchange,
      otherlock: this.otherlock,
      otheropen: this.otheropen,
    };
  }
}

export class ProtoXQInfoResponse {
  static readonly typeName = 'ProtoXQInfoResponse';
  private allowfetch = '';
  private allowpush = '';
  private allowstreamspecinteg = '';
  private brokeraddress = '';
  private brokerversion = '';
  private casehandling = '';
  private clientaddress = '';
  private clientcase = '';
  private clientcwd = '';
  private clienthost = '';
  private clientlock = '';
  private clientname = '';
  private clientroot = '';
  private clientstream = '';
  private depotstats = '';
  private depotstatsenc = '';
  private extensionssupport = '';
  private integengine = '';
  private ldapauth = '';
  private maxparallel = '';
  private memorymanager = '';
  private monitor = '';
  private parentviewdefault = '';
  private password = '';
  private peeraddress = '';
  private resourcepressurecpu = '';
  private resourcepressurelastupdate = '';
  private resourcepressuremem = '';
  private security = '';
  private serveraddress = '';
  private servercertexpires = '';
  private servercluster = '';
  private serverdate = '';
  private serverdescription = '';
  private serverencryption = '';
  private serverid = '';
  private serverlicense = '';
  private serverlicenseip = '';
  private servername = '';
  private serverroot = '';
  private serverservices = '';
  private serveruptime = '';
  private serverversion = '';
  private transportinfo = '';
  private tzoffset = '';
  private unicode = '';
  private unloadsupport = '';
  private username = '';
  getAllowfetch(): string { return this.allowfetch; }
  setAllowfetch(v: string): void { this.allowfetch = v; }
  getAllowpush(): string { return this.allowpush; }
  setAllowpush(v: string): void { this.allowpush = v; }
  getAllowstreamspecinteg(): string { return this.allowstreamspecinteg; }
  setAllowstreamspecinteg(v: string): void { this.allowstreamspecinteg = v; }
  getBrokeraddress(): string { return this.brokeraddress; }
  setBrokeraddress(v: string): void { this.brokeraddress = v; }
  getBrokerversion(): string { return this.brokerversion; }
  setBrokerversion(v: string): void { this.brokerversion = v; }
  getCasehandling(): string { return this.casehandling; }
  setCasehandling(v: string): void { this.casehandling = v; }
  getClientaddress(): string { return this.clientaddress; }
  setClientaddress(v: string): void { this.clientaddress = v; }
  getClientcase(): string { return this.clientcase; }
  setClientcase(v: string): void { this.clientcase = v; }
  getClientcwd(): string { return this.clientcwd; }
  setClientcwd(v: string): void { this.clientcwd = v; }
  getClienthost(): string { return this.clienthost; }
  setClienthost(v: string): void { this.clienthost = v; }
  getClientlock(): string { return this.clientlock; }
  setClientlock(v: string): void { this.clientlock = v; }
  getClientname(): string { return this.clientname; }
  setClientname(v: string): void { this.clientname = v; }
  getClientroot(): string { return this.clientroot; }
  setClientroot(v: string): void { this.clientroot = v; }
  getClientstream(): string { return this.clientstream; }
  setClientstream(v: string): void { this.clientstream = v; }
  getDepotstats(): string { return this.depotstats; }
  setDepotstats(v: string): void { this.depotstats = v; }
  getDepotstatsenc(): string { return this.depotstatsenc; }
  setDepotstatsenc(v: string): void { this.depotstatsenc = v; }
  getExtensionssupport(): string { return this.extensionssupport; }
  setExtensionssupport(v: string): void { this.extensionssupport = v; }
  getIntegengine(): string { return this.integengine; }
  setIntegengine(v: string): void { this.integengine = v; }
  getLdapauth(): string { return this.ldapauth; }
  setLdapauth(v: string): void { this.ldapauth = v; }
  getMaxparallel(): string { return this.maxparallel; }
  setMaxparallel(v: string): void { this.maxparallel = v; }
  getMemorymanager(): string { return this.memorymanager; }
  setMemorymanager(v: string): void { this.memorymanager = v; }
  getMonitor(): string { return this.monitor; }
  setMonitor(v: string): void { this.monitor = v; }
  getParentviewdefault(): string { return this.parentviewdefault; }
  setParentviewdefault(v: string): void { this.parentviewdefault = v; }
  getPassword(): string { return this.password; }
  setPassword(v: string): void { this.password = v; }
  getPeeraddress(): string { return this.peeraddress; }
  setPeeraddress(v: string): void { this.peeraddress = v; }
  getResourcepressurecpu(): string { return this.resourcepressurecpu; }
  setResourcepressurecpu(v: string): void { this.resourcepressurecpu = v; }
  getResourcepressurelastupdate(): string { return this.resourcepressurelastupdate; }
  setResourcepressurelastupdate(v: string): void { this.resourcepressurelastupdate = v; }
  getResourcepressuremem(): string { return this.resourcepressuremem; }
  setResourcepressuremem(v: string): void { this.resourcepressuremem = v; }
  getSecurity(): string { return this.security; }
  setSecurity(v: string): void { this.security = v; }
  getServeraddress(): string { return this.serveraddress; }
  setServeraddress(v: string): void { this.serveraddress = v; }
  getServercertexpires(): string { return this.servercertexpires; }
  setServercertexpires(v: string): void { this.servercertexpires = v; }
  getServercluster(): string { return this.servercluster; }
  setServercluster(v: string): void { this.servercluster = v; }
  getServerdate(): string { return this.serverdate; }
  setServerdate(v: string): void { this.serverdate = v; }
  getServerdescription(): string { return this.serverdescription; }
  setServerdescription(v: string): void { this.serverdescription = v; }
  getServerencryption(): string { return this.serverencryption; }
  setServerencryption(v: string): void { this.serverencryption = v; }
  getServerid(): string { return this.serverid; }
  setServerid(v: string): void { this.serverid = v; }
  getServerlicense(): string { return this.serverlicense; }
  setServerlicense(v: string): void { this.serverlicense = v; }
  getServerlicenseip(): string { return this.serverlicenseip; }
  setServerlicenseip(v: string): void { this.serverlicenseip = v; }
  getServername(): string { return this.servername; }
  setServername(v: string): void { this.servername = v; }
  getServerroot(): string { return this.serverroot; }
  setServerroot(v: string): void { this.serverroot = v; }
  getServerservices(): string { return this.serverservices; }
  setServerservices(v: string): void { this.serverservices = v; }
  getServeruptime(): string { return this.serveruptime; }
  setServeruptime(v: string): void { this.serveruptime = v; }
  getServerversion(): string { return this.serverversion; }
  setServerversion(v: string): void { this.serverversion = v; }
  getTransportinfo(): string { return this.transportinfo; }
  setTransportinfo(v: string): void { this.transportinfo = v; }
  getTzoffset(): string { return this.tzoffset; }
  setTzoffset(v: string): void { this.tzoffset = v; }
  getUnicode(): string { return this.unicode; }
  setUnicode(v: string): void { this.unicode = v; }
  getUnloadsupport(): string { return this.unloadsupport; }
  setUnloadsupport(v: string): void { this.unloadsupport = v; }
  getUsername(): string { return this.username; }
  setUsername(v: string): void { this.username = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoXQInfoResponse { return ProtoXQInfoResponse.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoXQInfoResponse()): ProtoXQInfoResponse {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.allowfetch = r.string(); break;
        case 18: m.allowpush = r.string(); break;
        case 26: m.allowstreamspecinteg = r.string(); break;
        case 34: m.brokeraddress = r.string(); break;
        case 42: m.brokerversion = r.string(); break;
        case 50: m.casehandling = r.string(); break;
        case 58: m.clientaddress = r.string(); break;
        case 66: m.clientcase = r.string(); break;
        case 74: m.clientcwd = r.string(); break;
        case 82: m.clienthost = r.string(); break;
        case 90: m.clientlock = r.string(); break;
        case 98: m.clientname = r.string(); break;
        case 106: m.clientroot = r.string(); break;
        case 114: m.clientstream = r.string(); break;
        case 122: m.depotstats = r.string(); break;
        case 130: m.depotstatsenc = r.string(); break;
        case 138: m.extensionssupport = r.string(); break;
        case 146: m.integengine = r.string(); break;
        case 154: m.ldapauth = r.string(); break;
        case 162: m.maxparallel = r.string(); break;
        case 170: m.memorymanager = r.string(); break;
        case 178: m.monitor = r.string(); break;
        case 186: m.parentviewdefault = r.string(); break;
        case 194: m.password = r.string(); break;
        case 202: m.peeraddress = r.string(); break;
        case 210: m.resourcepressurecpu = r.string(); break;
        case 218: m.resourcepressurelastupdate = r.string(); break;
        case 226: m.resourcepressuremem = r.string(); break;
        case 234: m.security = r.string(); break;
        case 242: m.serveraddress = r.string(); break;
        case 250: m.servercertexpires = r.string(); break;
        case 258: m.servercluster = r.string(); break;
        case 266: m.serverdate = r.string(); break;
        case 274: m.serverdescription = r.string(); break;
        case 282: m.serverencryption = r.string(); break;
        case 290: m.serverid = r.string(); break;
        case 298: m.serverlicense = r.string(); break;
        case 306: m.serverlicenseip = r.string(); break;
        case 314: m.servername = r.string(); break;
        case 322: m.serverroot = r.string(); break;
        case 330: m.serverservices = r.string(); break;
        case 338: m.serveruptime = r.string(); break;
        case 346: m.serverversion = r.string(); break;
        case 354: m.transportinfo = r.string(); break;
        case 362: m.tzoffset = r.string(); break;
        case 370: m.unicode = r.string(); break;
        case 378: m.unloadsupport = r.string(); break;
        case 386: m.username = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.allowfetch) w.uint32(10).string(this.allowfetch);
    if (this.allowpush) w.uint32(18).string(this.allowpush);
    if (this.allowstreamspecinteg) w.uint32(26).string(this.allowstreamspecinteg);
    if (this.brokeraddress) w.uint32(34).string(this.brokeraddress);
    if (this.brokerversion) w.uint32(42).string(this.brokerversion);
    if (this.casehandling) w.uint32(50).string(this.casehandling);
    if (this.clientaddress) w.uint32(58).string(this.clientaddress);
    if (this.clientcase) w.uint32(66).string(this.clientcase);
    if (this.clientcwd) w.uint32(74).string(this.clientcwd);
    if (this.clienthost) w.uint32(82).string(this.clienthost);
    if (this.clientlock) w.uint32(90).string(this.clientlock);
    if (this.clientname) w.uint32(98).string(this.clientname);
    if (this.clientroot) w.uint32(106).string(this.clientroot);
    if (this.clientstream) w.uint32(114).string(this.clientstream);
    if (this.depotstats) w.uint32(122).string(this.depotstats);
    if (this.depotstatsenc) w.uint32(130).string(this.depotstatsenc);
    if (this.extensionssupport) w.uint32(138).string(this.extensionssupport);
    if (this.integengine) w.uint32(146).string(this.integengine);
    if (this.ldapauth) w.uint32(154).string(this.ldapauth);
    if (this.maxparallel) w.uint32(162).string(this.maxparallel);
    if (this.memorymanager) w.uint32(170).string(this.memorymanager);
    if (this.monitor) w.uint32(178).string(this.monitor);
    if (this.parentviewdefault) w.uint32(186).string(this.parentviewdefault);
    if (this.password) w.uint32(194).string(this.password);
    if (this.peeraddress) w.uint32(202).string(this.peeraddress);
    if (this.resourcepressurecpu) w.uint32(210).string(this.resourcepressurecpu);
    if (this.resourcepressurelastupdate) w.uint32(218).string(this.resourcepressurelastupdate);
    if (this.resourcepressuremem) w.uint32(226).string(this.resourcepressuremem);
    if (this.security) w.uint32(234).string(this.security);
    if (this.serveraddress) w.uint32(242).string(this.serveraddress);
    if (this.servercertexpires) w.uint32(250).string(this.servercertexpires);
    if (this.servercluster) w.uint32(258).string(this.servercluster);
    if (this.serverdate) w.uint32(266).string(this.serverdate);
    if (this.serverdescription) w.uint32(274).string(this.serverdescription);
    if (this.serverencryption) w.uint32(282).string(this.serverencryption);
    if (this.serverid) w.uint32(290).string(this.serverid);
    if (this.serverlicense) w.uint32(298).string(this.serverlicense);
    if (this.serverlicenseip) w.uint32(306).string(this.serverlicenseip);
    if (this.servername) w.uint32(314).string(this.servername);
    if (this.serverroot) w.uint32(322).string(this.serverroot);
    if (this.serverservices) w.uint32(330).string(this.serverservices);
    if (this.serveruptime) w.uint32(338).string(this.serveruptime);
    if (this.serverversion) w.uint32(346).string(this.serverversion);
    if (this.transportinfo) w.uint32(354).string(this.transportinfo);
    if (this.tzoffset) w.uint32(362).string(this.tzoffset);
    if (this.unicode) w.uint32(370).string(this.unicode);
    if (this.unloadsupport) w.uint32(378).string(this.unloadsupport);
    if (this.username) w.uint32(386).string(this.username);
  }
  toObject(): ObjectForm {
    return {
      allowfetch: this.allowfetch,
      allowpush: this.allowpush,
      allowstreamspecinteg: this.allowstreamspecinteg,
      brokeraddress: this.brokeraddress,
      brokerversion: this.brokerversion,
      casehandling: this.casehandling,
      clientaddress: this.clientaddress,
      clientcase: this.clientcase,
      clientcwd: this.clientcwd,
      clienthost: this.clienthost,
      clientlock: this.clientlock,
      clientname: this.clientname,
      clientroot: this.clientroot,
      clientstream: this.clientstream,
      depotstats: this.depotstats,
      depotstatsenc: this.depotstatsenc,
      extensionssupport: this.extensionssupport,
      integengine: this.integengine,
      ldapauth: this.ldapauth,
      maxparallel: this.maxparallel,
      memorymanager: this.memorymanager,
      monitor: this.monitor,
      parentviewdefault: this.parentviewdefault,
      password: this.password,
      peeraddress: this.peeraddress,
      resourcepressurecpu: this.resourcepressurecpu,
      resourcepressurelastupdate: this.resourcepressurelastupdate,
      resourcepressuremem: this.resourcepressuremem,
      security: this.security,
      serveraddress: this.serveraddress,
      servercertexpires: this.servercertexpires,
      servercluster: this.servercluster,
      serverdate: this.serverdate,
      serverdescription: this.serverdescription,
      serverencryption: this.serverencryption,
      serverid: this.serverid,
      serverlicense: this.serverlicense,
      serverlicenseip: this.serverlicenseip,
      servername: this.servername,
      serverroot: this.serverroot,
      serverservices: this.serverservices,
      serveruptime: this.serveruptime,
      serverversion: this.serverversion,
      transportinfo: this.transportinfo,
      tzoffset: this.tzoffset,
      unicode: this.unicode,
      unloadsupport: this.unloadsupport,
      username: this.username,
    };
  }
}

export class ProtoXQIntegrateResponse {
  static readonly typeName = 'ProtoXQIntegrateResponse';
  private action = '';
  private clientfile = '';
  private depotfile = '';
  private endfromrev = '';
  private fromfile = '';
  private otheraction = '';
  private startfromrev = '';
  private workrev = '';
  getAction(): string { return this.action; }
  setAction(v: string): void { this.action = v; }
  getClientfile(): string { return this.clientfile; }
  setClientfile(v: string): void { this.clientfile = v; }
  getDepotfile(): string { return this.depotfile; }
  setDepotfile(v: string): void { this.depotfile = v; }
  getEndfromrev(): string { return this.endfromrev; }
  setEndfromrev(v: string): void { this.endfromrev = v; }
  getFromfile(): string { return this.fromfile; }
  setFromfile(v: string): void { this.fromfile = v; }
  getOtheraction(): string { return this.otheraction; }
  setOtheraction(v: string): void { this.otheraction = v; }
  getStartfromrev(): string { return this.startfromrev; }
  setStartfromrev(v: string): void { this.startfromrev = v; }
  getWorkrev(): string { return this.workrev; }
  setWorkrev(v: string): void { this.workrev = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoXQIntegrateResponse { return ProtoXQIntegrateResponse.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoXQIntegrateResponse()): ProtoXQIntegrateResponse {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.action = r.string(); break;
        case 18: m.clientfile = r.string(); break;
        case 26: m.depotfile = r.string(); break;
        case 34: m.endfromrev = r.string(); break;
        case 42: m.fromfile = r.string(); break;
        case 50: m.otheraction = r.string(); break;
        case 58: m.startfromrev = r.string(); break;
        case 66: m.workrev = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.action) w.uint32(10).string(this.action);
    if (this.clientfile) w.uint32(18).string(this.clientfile);
    if (this.depotfile) w.uint32(26).string(this.depotfile);
    if (this.endfromrev) w.uint32(34).string(this.endfromrev);
    if (this.fromfile) w.uint32(42).string(this.fromfile);
    if (this.otheraction) w.uint32(50).string(this.otheraction);
    if (this.startfromrev) w.uint32(58).string(this.startfromrev);
    if (this.workrev) w.uint32(66).string(this.workrev);
  }
  toObject(): ObjectForm {
    return {
      action: this.action,
      clientfile: this.clientfile,
      depotfile: this.depotfile,
      endfromrev: this.endfromrev,
      fromfile: this.fromfile,
      otheraction: this.otheraction,
      startfromrev: this.startfromrev,
      workrev: this.workrev,
    };
  }
}

export class ProtoXQLockResponse {
  static readonly typeName = 'ProtoXQLockResponse';
  private depotfile = '';
  getDepotfile(): string { return this.depotfile; }
  setDepotfile(v: string): void { this.depotfile = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoXQLockResponse { return ProtoXQLockResponse.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoXQLockResponse()): ProtoXQLockResponse {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.depotfile = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.depotfile) w.uint32(10).string(this.depotfile);
  }
  toObject(): ObjectForm {
    return {
      depotfile: this.depotfile,
    };
  }
}

export class ProtoXQOpenedResponse {
  static readonly typeName = 'ProtoXQOpenedResponse';
  private action = '';
  private change = '';
  private client = '';
  private clientfile = '';
  private depotfile = '';
  private haverev = '';
  private ourlock = false;
  private rev = '';
  private type = '';
  private user = '';
  getAction(): string { return this.action; }
  setAction(v: string): void { this.action = v; }
  getChange(): string { return this.change; }
  setChange(v: string): void { this.change = v; }
  getClient(): string { return this.client; }
  setClient(v: string): void { this.client = v; }
  getClientfile(): string { return this.clientfile; }
  setClientfile(v: string): void { this.clientfile = v; }
  getDepotfile(): string { return this.depotfile; }
  setDepotfile(v: string): void { this.depotfile = v; }
  getHaverev(): string { return this.haverev; }
  setHaverev(v: string): void { this.haverev = v; }
  getOurlock(): boolean { return this.ourlock; }
  setOurlock(v: boolean): void { this.ourlock = v; }
  getRev(): string { return this.rev; }
  setRev(v: string): void { this.rev = v; }
  getType(): string { return this.type; }
  setType(v: string): void { this.type = v; }
  getUser(): string { return this.user; }
  setUser(v: string): void { this.user = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoXQOpenedResponse { return ProtoXQOpenedResponse.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoXQOpenedResponse()): ProtoXQOpenedResponse {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.action = r.string(); break;
        case 18: m.change = r.string(); break;
        case 26: m.client = r.string(); break;
        case 34: m.clientfile = r.string(); break;
        case 42: m.depotfile = r.string(); break;
        case 50: m.haverev = r.string(); break;
        case 56: m.ourlock = r.bool(); break;
        case 66: m.rev = r.string(); break;
        case 74: m.type = r.string(); break;
        case 82: m.user = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.action) w.uint32(10).string(this.action);
    if (this.change) w.uint32(18).string(this.change);
    if (this.client) w.uint32(26).string(this.client);
    if (this.clientfile) w.uint32(34).string(this.clientfile);
    if (this.depotfile) w.uint32(42).string(this.depotfile);
    if (this.haverev) w.uint32(50).string(this.haverev);
    if (this.ourlock) w.uint32(56).bool(this.ourlock);
    if (this.rev) w.uint32(66).string(this.rev);
    if (this.type) w.uint32(74).string(this.type);
    if (this.user) w.uint32(82).string(this.user);
  }
  toObject(): ObjectForm {
    return {
      action: this.action,
      change: this.change,
      client: this.client,
      clientfile: this.clientfile,
      depotfile: this.depotfile,
      haverev: this.haverev,
      ourlock: this.ourlock,
      rev: this.rev,
      type: this.type,
      user: this.user,
    };
  }
}

export class ProtoXQPrintResponse {
  static readonly typeName = 'ProtoXQPrintResponse';
  private action = '';
  private change = '';
  private depotfile = '';
  private filesize = '';
  private rev = '';
  private time = '';
  private type = '';
  getAction(): string { return this.action; }
  setAction(v: string): void { this.action = v; }
  getChange(): string { return this.change; }
  setChange(v: string): void { this.change = v; }
  getDepotfile(): string { return this.depotfile; }
  setDepotfile(v: string): void { this.depotfile = v; }
  getFilesize(): string { return this.filesize; }
  setFilesize(v: string): void { this.filesize = v; }
  getRev(): string { return this.rev; }
  setRev(v: string): void { this.rev = v; }
  getTime(): string { return this.time; }
  setTime(v: string): void { this.time = v; }
  getType(): string { return this.type; }
  setType(v: string): void { this.type = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoXQPrintResponse { return ProtoXQPrintResponse.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoXQPrintResponse()): ProtoXQPrintResponse {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.action = r.string(); break;
        case 18: m.change = r.string(); break;
        case 26: m.depotfile = r.string(); break;
        case 34: m.filesize = r.string(); break;
        case 42: m.rev = r.string(); break;
        case 50: m.time = r.string(); break;
        case 58: m.type = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.action) w.uint32(10).string(this.action);
    if (this.change) w.uint32(18).string(this.change);
    if (this.depotfile) w.uint32(26).string(this.depotfile);
    if (this.filesize) w.uint32(34).string(this.filesize);
    if (this.rev) w.uint32(42).string(this.rev);
    if (this.time) w.uint32(50).string(this.time);
    if (this.type) w.uint32(58).string(this.type);
  }
  toObject(): ObjectForm {
    return {
      action: this.action,
      change: this.change,
      depotfile: this.depotfile,
      filesize: this.filesize,
      rev: this.rev,
      time: this.time,
      type: this.type,
    };
  }
}

export class ProtoXQPropertyResponse {
  static readonly typeName = 'ProtoXQPropertyResponse';
  private group = '';
  private name = '';
  private sequence = '';
  private user = '';
  private value = '';
  getGroup(): string { return this.group; }
  setGroup(v: string): void { this.group = v; }
  getName(): string { return this.name; }
  setName(v: string): void { this.name = v; }
  getSequence(): string { return this.sequence; }
  setSequence(v: string): void { this.sequence = v; }
  getUser(): string { return this.user; }
  setUser(v: string): void { this.user = v; }
  getValue(): string { return this.value; }
  setValue(v: string): void { this.value = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoXQPropertyResponse { return ProtoXQPropertyResponse.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoXQPropertyResponse()): ProtoXQPropertyResponse {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.group = r.string(); break;
        case 18: m.name = r.string(); break;
        case 26: m.sequence = r.string(); break;
        case 34: m.user = r.string(); break;
        case 42: m.value = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.group) w.uint32(10).string(this.group);
    if (this.name) w.uint32(18).string(this.name);
    if (this.sequence) w.uint32(26).string(this.sequence);
    if (this.user) w.uint32(34).string(this.user);
    if (this.value) w.uint32(42).string(this.value);
  }
  toObject(): ObjectForm {
    return {
      group: this.group,
      name: this.name,
      sequence: this.sequence,
      user: this.user,
      value: this.value,
    };
  }
}

export class ProtoXQReopenResponse {
  static readonly typeName = 'ProtoXQReopenResponse';
  private change = '';
  private depotfile = '';
  private type = '';
  private workrev = '';
  getChange(): string { return this.change; }
  setChange(v: string): void { this.change = v; }
  getDepotfile(): string { return this.depotfile; }
  setDepotfile(v: string): void { this.depotfile = v; }
  getType(): string { return this.type; }
  setType(v: string): void { this.type = v; }
  getWorkrev(): string { return this.workrev; }
  setWorkrev(v: string): void { this.workrev = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoXQReopenResponse { return ProtoXQReopenResponse.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoXQReopenResponse()): ProtoXQReopenResponse {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.change = r.string(); break;
        case 18: m.depotfile = r.string(); break;
        case 26: m.type = r.string(); break;
        case 34: m.workrev = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.change) w.uint32(10).string(this.change);
    if (this.depotfile) w.uint32(18).string(this.depotfile);
    if (this.type) w.uint32(26).string(this.type);
    if (this.workrev) w.uint32(34).string(this.workrev);
  }
  toObject(): ObjectForm {
    return {
      change: this.change,
      depotfile: this.depotfile,
      type: this.type,
      workrev: this.workrev,
    };
  }
}

export class ProtoXQResolvePreviewResponse {
  static readonly typeName = 'ProtoXQResolvePreviewResponse';
  private clientfile = '';
  private contentresolvetype = '';
  private endfromrev = '';
  private fromfile = '';
  private resolveflag = '';
  private resolvetype = '';
  private shelvedchange = '';
  private startfromrev = '';
  getClientfile(): string { return this.clientfile; }
  setClientfile(v: string): void { this.clientfile = v; }
  getContentresolvetype(): string { return this.contentresolvetype; }
  setContentresolvetype(v: string): void { this.contentresolvetype = v; }
  getEndfromrev(): string { return this.endfromrev; }
  setEndfromrev(v: string): void { this.endfromrev = v; }
  getFromfile(): string { return this.fromfile; }
  setFromfile(v: string): void { this.fromfile = v; }
  getResolveflag(): string { return this.resolveflag; }
  setResolveflag(v: string): void { this.resolveflag = v; }
  getResolvetype(): string { return this.resolvetype; }
  setResolvetype(v: string): void { this.resolvetype = v; }
  getShelvedchange(): string { return this.shelvedchange; }
  setShelvedchange(v: string): void { this.shelvedchange = v; }
  getStartfromrev(): string { return this.startfromrev; }
  setStartfromrev(v: string): void { this.startfromrev = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoXQResolvePreviewResponse { return ProtoXQResolvePreviewResponse.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoXQResolvePreviewResponse()): ProtoXQResolvePreviewResponse {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.clientfile = r.string(); break;
        case 18: m.contentresolvetype = r.string(); break;
        case 26: m.endfromrev = r.string(); break;
        case 34: m.fromfile = r.string(); break;
        case 42: m.resolveflag = r.string(); break;
        case 50: m.resolvetype = r.string(); break;
        case 58: m.shelvedchange = r.string(); break;
        case 66: m.startfromrev = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.clientfile) w.uint32(10).string(this.clientfile);
    if (this.contentresolvetype) w.uint32(18).string(this.contentresolvetype);
    if (this.endfromrev) w.uint32(26).string(this.endfromrev);
    if (this.fromfile) w.uint32(34).string(this.fromfile);
    if (this.resolveflag) w.uint32(42).string(this.resolveflag);
    if (this.resolvetype) w.uint32(50).string(this.resolvetype);
    if (this.shelvedchange) w.uint32(58).string(this.shelvedchange);
    if (this.startfromrev) w.uint32(66).string(this.startfromrev);
  }
  toObject(): ObjectForm {
    return {
      clientfile: this.clientfile,
      contentresolvetype: this.contentresolvetype,
      endfromrev: this.endfromrev,
      fromfile: this.fromfile,
      resolveflag: this.resolveflag,
      resolvetype: this.resolvetype,
      shelvedchange: this.shelvedchange,
      startfromrev: this.startfromrev,
    };
  }
}

export class ProtoXQResolveResponse {
  static readonly typeName = 'ProtoXQResolveResponse';
  private fromfile = '';
  private how = '';
  private tofile = '';
  getFromfile(): string { return this.fromfile; }
  setFromfile(v: string): void { this.fromfile = v; }
  getHow(): string { return this.how; }
  setHow(v: string): void { this.how = v; }
  getTofile(): string { return this.tofile; }
  setTofile(v: string): void { this.tofile = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoXQResolveResponse { return ProtoXQResolveResponse.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoXQResolveResponse()): ProtoXQResolveResponse {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.fromfile = r.string(); break;
        case 18: m.how = r.string(); break;
        case 26: m.tofile = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.fromfile) w.uint32(10).string(this.fromfile);
    if (this.how) w.uint32(18).string(this.how);
    if (this.tofile) w.uint32(26).string(this.tofile);
  }
  toObject(): ObjectForm {
    return {
      fromfile: this.fromfile,
      how: this.how,
      tofile: this.tofile,
    };
  }
}

export class ProtoXQRevertResponse {
  static readonly typeName = 'ProtoXQRevertResponse';
  private action = '';
  private clientfile = '';
  private depotfile = '';
  private haverev = '';
  private oldaction = '';
  private unlocked = false;
  getAction(): string { return this.action; }
  setAction(v: string): void { this.action = v; }
  getClientfile(): string { return this.clientfile; }
  setClientfile(v: string): void { this.clientfile = v; }
  getDepotfile(): string { return this.depotfile; }
  setDepotfile(v: string): void { this.depotfile = v; }
  getHaverev(): string { return this.haverev; }
  setHaverev(v: string): void { this.haverev = v; }
  getOldaction(): string { return this.oldaction; }
  setOldaction(v: string): void { this.oldaction = v; }
  getUnlocked(): boolean { return this.unlocked; }
  setUnlocked(v: boolean): void { this.unlocked = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoXQRevertResponse { return ProtoXQRevertResponse.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoXQRevertResponse()): ProtoXQRevertResponse {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.action = r.string(); break;
        case 18: m.clientfile = r.string(); break;
        case 26: m.depotfile = r.string(); break;
        case 34: m.haverev = r.string(); break;
        case 42: m.oldaction = r.string(); break;
        case 48: m.unlocked = r.bool(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.action) w.uint32(10).string(this.action);
    if (this.clientfile) w.uint32(18).string(this.clientfile);
    if (this.depotfile) w.uint32(26).string(this.depotfile);
    if (this.haverev) w.uint32(34).string(this.haverev);
    if (this.oldaction) w.uint32(42).string(this.oldaction);
    if (this.unlocked) w.uint32(48).bool(this.unlocked);
  }
  toObject(): ObjectForm {
    return {
      action: this.action,
      clientfile: this.clientfile,
      depotfile: this.depotfile,
      haverev: this.haverev,
      oldaction: this.oldaction,
      unlocked: this.unlocked,
    };
  }
}

export class ProtoXQServerInfo {
  static readonly typeName = 'ProtoXQServerInfo';
  private charset = '';
  private port = '';
  private user = '';
  getCharset(): string { return this.charset; }
  setCharset(v: string): void { this.charset = v; }
  getPort(): string { return this.port; }
  setPort(v: string): void { this.port = v; }
  getUser(): string { return this.user; }
  setUser(v: string): void { this.user = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoXQServerInfo { return ProtoXQServerInfo.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoXQServerInfo()): ProtoXQServerInfo {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.charset = r.string(); break;
        case 18: m.port = r.string(); break;
        case 26: m.user = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.charset) w.uint32(10).string(this.charset);
    if (this.port) w.uint32(18).string(this.port);
    if (this.user) w.uint32(26).string(this.user);
  }
  toObject(): ObjectForm {
    return {
      charset: this.charset,
      port: this.port,
      user: this.user,
    };
  }
}

export class ProtoXQStreamResponse {
  static readonly typeName = 'ProtoXQStreamResponse';
  private access = '';
  private baseparent = '';
  private changeflowsfromparent = '';
  private changeflowstoparent = '';
  private desc = '';
  private firmerthanparent = '';
  private name = '';
  private options = '';
  private owner = '';
  private parent = '';
  private parentview = '';
  private stream = '';
  private type = '';
  private update = '';
  getAccess(): string { return this.access; }
  setAccess(v: string): void { this.access = v; }
  getBaseparent(): string { return this.baseparent; }
  setBaseparent(v: string): void { this.baseparent = v; }
  getChangeflowsfromparent(): string { return this.changeflowsfromparent; }
  setChangeflowsfromparent(v: string): void { this.changeflowsfromparent = v; }
  getChangeflowstoparent(): string { return this.changeflowstoparent; }
  setChangeflowstoparent(v: string): void { this.changeflowstoparent = v; }
  getDesc(): string { return this.desc; }
  setDesc(v: string): void { this.desc = v; }
  getFirmerthanparent(): string { return this.firmerthanparent; }
  setFirmerthanparent(v: string): void { this.firmerthanparent = v; }
  getName(): string { return this.name; }
  setName(v: string): void { this.name = v; }
  getOptions(): string { return this.options; }
  setOptions(v: string): void { this.options = v; }
  getOwner(): string { return this.owner; }
  setOwner(v: string): void { this.owner = v; }
  getParent(): string { return this.parent; }
  setParent(v: string): void { this.parent = v; }
  getParentview(): string { return this.parentview; }
  setParentview(v: string): void { this.parentview = v; }
  getStream(): string { return this.stream; }
  setStream(v: string): void { this.stream = v; }
  getType(): string { return this.type; }
  setType(v: string): void { this.type = v; }
  getUpdate(): string { return this.update; }
  setUpdate(v: string): void { this.update = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoXQStreamResponse { return ProtoXQStreamResponse.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoXQStreamResponse()): ProtoXQStreamResponse {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.access = r.string(); break;
        case 18: m.baseparent = r.string(); break;
        case 26: m.changeflowsfromparent = r.string(); break;
        case 34: m.changeflowstoparent = r.string(); break;
        case 42: m.desc = r.string(); break;
        case 50: m.firmerthanparent = r.string(); break;
        case 58: m.name = r.string(); break;
        case 66: m.options = r.string(); break;
        case 74: m.owner = r.string(); break;
        case 82: m.parent = r.string(); break;
        case 90: m.parentview = r.string(); break;
        case 98: m.stream = r.string(); break;
        case 106: m.type = r.string(); break;
        case 114: m.update = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.access) w.uint32(10).string(this.access);
    if (this.baseparent) w.uint32(18).string(this.baseparent);
    if (this.changeflowsfromparent) w.uint32(26).string(this.changeflowsfromparent);
    if (this.changeflowstoparent) w.uint32(34).string(this.changeflowstoparent);
    if (this.desc) w.uint32(42).string(this.desc);
    if (this.firmerthanparent) w.uint32(50).string(this.firmerthanparent);
    if (this.name) w.uint32(58).string(this.name);
    if (this.options) w.uint32(66).string(this.options);
    if (this.owner) w.uint32(74).string(this.owner);
    if (this.parent) w.uint32(82).string(this.parent);
    if (this.parentview) w.uint32(90).string(this.parentview);
    if (this.stream) w.uint32(98).string(this.stream);
    if (this.type) w.uint32(106).string(this.type);
    if (this.update) w.uint32(114).string(this.update);
  }
  toObject(): ObjectForm {
    return {
      access: this.access,
      baseparent: this.baseparent,
      changeflowsfromparent: this.changeflowsfromparent,
      changeflowstoparent: this.changeflowstoparent,
      desc: this.desc,
      firmerthanparent: this.firmerthanparent,
      name: this.name,
      options: this.options,
      owner: this.owner,
      parent: this.parent,
      parentview: this.parentview,
      stream: this.stream,
      type: this.type,
      update: this.update,
    };
  }
}

export class ProtoXQSyncFileResponse {
  static readonly typeName = 'ProtoXQSyncFileResponse';
  private action = '';
  private clientfile = '';
  private depotfile = '';
  private filesize = '';
  private rev = '';
  getAction(): string { return this.action; }
  setAction(v: string): void { this.action = v; }
  getClientfile(): string { return this.clientfile; }
  setClientfile(v: string): void { this.clientfile = v; }
  getDepotfile(): string { return this.depotfile; }
  setDepotfile(v: string): void { this.depotfile = v; }
  getFilesize(): string { return this.filesize; }
  setFilesize(v: string): void { this.filesize = v; }
  getRev(): string { return this.rev; }
  setRev(v: string): void { this.rev = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoXQSyncFileResponse { return ProtoXQSyncFileResponse.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoXQSyncFileResponse()): ProtoXQSyncFileResponse {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.action = r.string(); break;
        case 18: m.clientfile = r.string(); break;
        case 26: m.depotfile = r.string(); break;
        case 34: m.filesize = r.string(); break;
        case 42: m.rev = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.action) w.uint32(10).string(this.action);
    if (this.clientfile) w.uint32(18).string(this.clientfile);
    if (this.depotfile) w.uint32(26).string(this.depotfile);
    if (this.filesize) w.uint32(34).string(this.filesize);
    if (this.rev) w.uint32(42).string(this.rev);
  }
  toObject(): ObjectForm {
    return {
      action: this.action,
      clientfile: this.clientfile,
      depotfile: this.depotfile,
      filesize: this.filesize,
      rev: this.rev,
    };
  }
}

export class ProtoXQTicketFileEntry {
  static readonly typeName = 'ProtoXQTicketFileEntry';
  private port = '';
  private ticket = '';
  private user = '';
  getPort(): string { return this.port; }
  setPort(v: string): void { this.port = v; }
  getTicket(): string { return this.ticket; }
  setTicket(v: string): void { this.ticket = v; }
  getUser(): string { return this.user; }
  setUser(v: string): void { this.user = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoXQTicketFileEntry { return ProtoXQTicketFileEntry.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoXQTicketFileEntry()): ProtoXQTicketFileEntry {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.port = r.string(); break;
        case 18: m.ticket = r.string(); break;
        case 26: m.user = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.port) w.uint32(10).string(this.port);
    if (this.ticket) w.uint32(18).string(this.ticket);
    if (this.user) w.uint32(26).string(this.user);
  }
  toObject(): ObjectForm {
    return {
      port: this.port,
      ticket: this.ticket,
      user: this.user,
    };
  }
}

export class ProtoXQTicketResponse {
  static readonly typeName = 'ProtoXQTicketResponse';
  private authedby = '';
  private ticketexpiration = '';
  private user = '';
  getAuthedby(): string { return this.authedby; }
  setAuthedby(v: string): void { this.authedby = v; }
  getTicketexpiration(): string { return this.ticketexpiration; }
  setTicketexpiration(v: string): void { this.ticketexpiration = v; }
  getUser(): string { return this.user; }
  setUser(v: string): void { this.user = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoXQTicketResponse { return ProtoXQTicketResponse.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoXQTicketResponse()): ProtoXQTicketResponse {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.authedby = r.string(); break;
        case 18: m.ticketexpiration = r.string(); break;
        case 26: m.user = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.authedby) w.uint32(10).string(this.authedby);
    if (this.ticketexpiration) w.uint32(18).string(this.ticketexpiration);
    if (this.user) w.uint32(26).string(this.user);
  }
  toObject(): ObjectForm {
    return {
      authedby: this.authedby,
      ticketexpiration: this.ticketexpiration,
      user: this.user,
    };
  }
}

export class ProtoXQWhereResponse {
  static readonly typeName = 'ProtoXQWhereResponse';
  private abspath = '';
  private clientfile = '';
  private depotfile = '';
  private relpath = '';
  getAbspath(): string { return this.abspath; }
  setAbspath(v: string): void { this.abspath = v; }
  getClientfile(): string { return this.clientfile; }
  setClientfile(v: string): void { this.clientfile = v; }
  getDepotfile(): string { return this.depotfile; }
  setDepotfile(v: string): void { this.depotfile = v; }
  getRelpath(): string { return this.relpath; }
  setRelpath(v: string): void { this.relpath = v; }
  static deserializeBinary(bytes: Uint8Array): ProtoXQWhereResponse { return ProtoXQWhereResponse.read(new Reader(bytes), bytes.length); }
  static read(r: Reader, end: number, m = new ProtoXQWhereResponse()): ProtoXQWhereResponse {
    while (r.pos < end) {
      const tag = r.uint32();
      switch (tag) {
        case 10: m.abspath = r.string(); break;
        case 18: m.clientfile = r.string(); break;
        case 26: m.depotfile = r.string(); break;
        case 34: m.relpath = r.string(); break;
        default: r.skipField(tag);
      }
    }
    return m;
  }
  serializeBinary(): Uint8Array { const w = new Writer(); this.write(w); return w.finish(); }
  write(w: Writer): void {
    if (this.abspath) w.uint32(10).string(this.abspath);
    if (this.clientfile) w.uint32(18).string(this.clientfile);
    if (this.depotfile) w.uint32(26).string(this.depotfile);
    if (this.relpath) w.uint32(34).string(this.relpath);
  }
  toObject(): ObjectForm {
    return {
      abspath: this.abspath,
      clientfile: this.clientfile,
      depotfile: this.depotfile,
      relpath: this.relpath,
    };
  }
}
