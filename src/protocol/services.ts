/** How pages reach the online services through the host. */

export const SERVICE_REQUEST = 'serviceRequest';
export const CANCEL_SERVICE_REQUEST = 'cancelServiceRequest';
export const SERVICE_SETTINGS = 'serviceSettings';

export interface ServiceRequest {
  /** Lets the page cancel the request. */
  id: string;
  url: string;
  method: string;
  headers?: Record<string, string>;
  body?: string | Uint8Array<ArrayBuffer>;
  /** Milliseconds that the service may be silent; 0 waits without limit. */
  timeout?: number;
}

export type ServiceAnswer =
  | { status: number; headers: Record<string, string>; body: Uint8Array<ArrayBuffer> }
  | { failure: { code: 'ERR_NETWORK' | 'ECONNABORTED' | 'ERR_CANCELED'; message: string } };

export const UPLOAD_OBJECT = 'uploadObject';
export const CANCEL_UPLOAD = 'cancelUpload';

/** Short-lived access to an object storage, as the maker's service hands it out. */
export interface StorageConfig {
  accessKeyId: string;
  accessKeySecret: string;
  stsToken: string;
  /** Of the addresses of uploaded objects. */
  host: string;
  /** 0: Aliyun OSS, 2: Azure Blob storage. */
  ossType: number;
  region: string;
  bucket: string;
  /** Stands before every object's key. */
  prefixDir: string;
  ossHost: string;
  /** Whether an object that is there may be replaced. */
  overwrite: boolean;
}

/** A picture, path or table cell of an open project, as its recovery folder holds it. */
export interface StoredResource {
  /** Below the folder of all recovery data. */
  file: string;
  /** The name under which a table cell's text is stored. */
  member?: string;
  /** Where its content was put before. It isn't sent again while it is the same. */
  known?: { url: string; hash: string };
}

export interface UploadRequest {
  id: string;
  config: StorageConfig;
  objectKey: string;
  /** What is sent, or where the host finds it. */
  data?: Uint8Array<ArrayBuffer>;
  resource?: StoredResource;
  /** Milliseconds. */
  timeout?: number;
  contentType?: string;
}

/** Of a stored resource. */
export interface SentResource {
  size: number;
  contentType: string;
  /** Of its file: tells later whether the address still stands for it. */
  hash: string;
}

/** The object's address, or why there is none. */
export type UploadAnswer = { url: string; resource?: SentResource } | { failure: { message: string; code?: string } };

export type ServiceEnvironment = 'production' | 'test' | 'test_us' | 'dev';

/** Addresses of one environment. An absent one means: this service isn't there. */
export interface DomainRecord {
  /** Cloud projects, materials, community, parameter schemes. */
  url: string;
  /** Package versions, application configuration, AI tasks. */
  commonApi: string;
  /** Web pages: shared designs, support centre, material settings. */
  projects?: string;
  supportCenter?: string;
  material?: string;
  [name: string]: string | undefined;
}

/** The account service of one area in one environment. */
export interface AccountAddresses {
  /** Base of the login pages; the language follows at once. */
  page: string;
  api: string;
  /** A page that loads what the login pages need ahead of time. */
  prefetch?: string;
}

/** The message service of one environment. */
export interface MessageServiceSettings {
  /** Names the application towards the service. */
  appKey: string;
  /** Signs the application's registration and is never sent. */
  secureKey: string;
  areas: Partial<Record<'cn' | 'eu' | 'us', MessageAddresses>>;
}

export interface MessageAddresses {
  api: string;
  /** Base of the web page with all messages; the language follows at once. */
  page?: string;
  /** The account service that knows who a token belongs to. */
  passport: string;
}

/** The deployment's own values, read by the host from `services.json` in the data folder. */
export interface ServiceSettings {
  environments?: Partial<Record<ServiceEnvironment, Partial<DomainRecord>>>;
  /** Base of the object storage: by area in production, by environment in the test environments. */
  storage?: Partial<Record<'cn' | 'eu' | 'us' | 'test' | 'test_us' | 'dev', string>>;
  userService?: Partial<Record<ServiceEnvironment, string>>;
  /** Without an entry for the user's environment and area nobody can sign in. */
  account?: Partial<Record<'prod' | 'test' | 'dev' | 'local', Partial<Record<'cn' | 'eu' | 'us', AccountAddresses>>>>;
  /** Sites of the maker that take the login over, as origins. */
  accountSites?: Partial<Record<'prod' | 'test', string[]>>;
  /** Without an entry for the user's environment and area only the application itself has messages. */
  messages?: Partial<Record<'prod' | 'test' | 'dev', MessageServiceSettings>>;
  errorReports?: { address?: string; publicKey?: string; project?: string };
  usageEvents?: { address?: string };
  measurement?: Partial<
    Record<'production' | 'test', { address?: string; measurementId?: string; apiSecret?: string }>
  >;
  /** Base of the AI tools' own files: their texts, ideas for descriptions, small pictures. */
  aiResources?: string;
  /** Installers of USB drivers. One without a digest isn't run. */
  drivers?: Partial<
    Record<'CH340' | 'gd32' | 'RNDIS', Partial<Record<'windows' | 'mac', { url: string; md5: string }>>>
  >;
  /** Notes that tell what an update of a device extension brought. */
  extensionUpdateLog?: string;
  materialRecognitionKey?: string;
  /** Pages of the maker that the application links to. Below `support` lie the help pages, below `shortLinks` its shop. */
  site?: Partial<
    Record<
      | 'privacyPolicy'
      | 'userAgreement'
      | 'studio'
      | 'support'
      | 'projects'
      | 'designs'
      | 'mapDesigner'
      | 'updateNotes'
      | 'shortLinks',
      string
    >
  >;
}
