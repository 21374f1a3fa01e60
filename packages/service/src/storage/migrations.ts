/**
 * The steps that lead from an empty database to the present one. A data folder remembers how many it has
 * seen, so a step that has ever been published is never changed: add another one below.
 */
export const migrations: readonly string[] = [
  `
  CREATE TABLE users (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    username TEXT NOT NULL UNIQUE COLLATE NOCASE,
    email TEXT NOT NULL UNIQUE COLLATE NOCASE,
    first_name TEXT NOT NULL,
    last_name TEXT NOT NULL DEFAULT '',
    password TEXT,
    country TEXT NOT NULL,
    birth_date TEXT NOT NULL,
    locale TEXT NOT NULL DEFAULT 'en',
    created INTEGER NOT NULL
  ) STRICT;

  -- The one with the user's smallest id is the root folder.
  CREATE TABLE folders (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    name TEXT NOT NULL,
    sort_mode TEXT NOT NULL DEFAULT 'newest',
    created INTEGER NOT NULL
  ) STRICT;
  CREATE INDEX folders_by_user ON folders (user_id, id);

  CREATE TABLE sessions (
    key BLOB PRIMARY KEY,
    user_id INTEGER REFERENCES users ON DELETE CASCADE,
    renewed INTEGER NOT NULL,
    captcha TEXT,
    captcha_tries INTEGER NOT NULL DEFAULT 0
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX sessions_by_age ON sessions (renewed);

  CREATE TABLE user_properties (
    user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    name TEXT NOT NULL,
    value TEXT NOT NULL,
    PRIMARY KEY (user_id, name)
  ) STRICT, WITHOUT ROWID;

  CREATE TABLE permissions (
    user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    name TEXT NOT NULL,
    PRIMARY KEY (user_id, name)
  ) STRICT, WITHOUT ROWID;

  CREATE TABLE flags (
    name TEXT PRIMARY KEY,
    enabled INTEGER NOT NULL
  ) STRICT, WITHOUT ROWID;
  INSERT INTO flags VALUES ('mobile-studio-jam-feature', 1), ('mobile-studio-loop-onboarding', 1);

  CREATE TABLE push_subscriptions (
    uuid TEXT PRIMARY KEY,
    user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    token TEXT NOT NULL,
    os TEXT NOT NULL,
    device_type TEXT NOT NULL
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX push_subscriptions_by_user ON push_subscriptions (user_id);
  `,
  `
  CREATE TABLE projects (
    id TEXT PRIMARY KEY,
    title TEXT NOT NULL,
    owner_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    channel_key BLOB NOT NULL,
    invite_ref TEXT UNIQUE,
    created INTEGER NOT NULL,
    updated INTEGER NOT NULL
  ) STRICT, WITHOUT ROWID;

  -- Every member has the project in one folder.
  CREATE TABLE members (
    project_id TEXT NOT NULL REFERENCES projects ON DELETE CASCADE,
    user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    folder_id INTEGER NOT NULL REFERENCES folders ON DELETE CASCADE,
    roles TEXT NOT NULL,
    joined INTEGER NOT NULL,
    PRIMARY KEY (project_id, user_id)
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX members_by_user ON members (user_id);

  -- People who share or have shared a project; outlives the project.
  CREATE TABLE companions (
    user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    other_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    since INTEGER NOT NULL,
    PRIMARY KEY (user_id, other_id)
  ) STRICT, WITHOUT ROWID;

  CREATE TABLE journal (
    project_id TEXT NOT NULL REFERENCES projects ON DELETE CASCADE,
    number INTEGER NOT NULL,
    client_uuid TEXT NOT NULL,
    user_id INTEGER NOT NULL REFERENCES users,
    name TEXT NOT NULL,
    commands TEXT NOT NULL,
    created INTEGER NOT NULL,
    UNIQUE (project_id, number),
    UNIQUE (project_id, client_uuid)
  ) STRICT;

  CREATE TABLE snapshots (
    project_id TEXT NOT NULL REFERENCES projects ON DELETE CASCADE,
    number INTEGER NOT NULL,
    created INTEGER NOT NULL,
    data TEXT,
    UNIQUE (project_id, number)
  ) STRICT;

  CREATE TABLE invites (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    project_id TEXT NOT NULL REFERENCES projects ON DELETE CASCADE,
    inviter_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    invited_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    roles TEXT NOT NULL,
    created INTEGER NOT NULL,
    UNIQUE (project_id, invited_id)
  ) STRICT;
  CREATE INDEX invites_by_invited ON invites (invited_id);
  `,
  `
  -- Files on their way from users. Each lies in the folder of files under its id.
  CREATE TABLE uploads (
    id TEXT PRIMARY KEY,
    user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    name TEXT NOT NULL,
    size INTEGER NOT NULL,
    is_complete INTEGER NOT NULL DEFAULT 0,
    created INTEGER NOT NULL
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX uploads_by_name ON uploads (user_id, name);
  CREATE INDEX uploads_by_age ON uploads (created);

  -- What projects refer to. Without a text it is a file, which lies there as well.
  CREATE TABLE contents (
    id TEXT PRIMARY KEY,
    project_id TEXT NOT NULL REFERENCES projects ON DELETE CASCADE,
    kind TEXT NOT NULL,
    -- The id that it has in the journal, if any, or else the name of its upload.
    reference TEXT NOT NULL,
    text TEXT,
    created INTEGER NOT NULL,
    UNIQUE (project_id, reference)
  ) STRICT;

  CREATE TABLE stem_projects (
    project_id TEXT NOT NULL REFERENCES projects ON DELETE CASCADE,
    version INTEGER NOT NULL,
    stems TEXT NOT NULL,
    PRIMARY KEY (project_id, version)
  ) STRICT, WITHOUT ROWID;
  `,
  `
  CREATE TABLE presets (
    id TEXT PRIMARY KEY,
    user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    status TEXT NOT NULL,
    -- The rest of it, as JSON.
    preset TEXT NOT NULL,
    created INTEGER NOT NULL
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX presets_by_user ON presets (user_id);

  -- Recordings that users have added for themselves. Each lies in the folder of files under its id.
  CREATE TABLE loops (
    id TEXT PRIMARY KEY,
    user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    name TEXT NOT NULL,
    key TEXT NOT NULL,
    tempo INTEGER NOT NULL,
    beats INTEGER NOT NULL,
    is_one_shot INTEGER NOT NULL,
    tags TEXT NOT NULL,
    created INTEGER NOT NULL
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX loops_by_user ON loops (user_id);

  -- When the catalogue brought some of its loops to this data folder.
  CREATE TABLE loop_arrivals (
    loop_id TEXT PRIMARY KEY,
    time INTEGER NOT NULL
  ) STRICT, WITHOUT ROWID;

  -- Sounds to be stretched. Each result lies in the folder of files under the id of its task.
  CREATE TABLE stretch_tasks (
    id TEXT PRIMARY KEY,
    user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    upload_id TEXT NOT NULL,
    time_ratio REAL NOT NULL,
    frequency_ratio REAL NOT NULL,
    max_duration REAL NOT NULL,
    created INTEGER NOT NULL,
    UNIQUE (user_id, upload_id, time_ratio, frequency_ratio, max_duration)
  ) STRICT, WITHOUT ROWID;
  `,
  `
  -- Accounts at the sign-in providers whose part the service plays. They are no users.
  CREATE TABLE provider_accounts (
    id TEXT PRIMARY KEY,
    provider TEXT NOT NULL,
    email TEXT NOT NULL COLLATE NOCASE,
    name TEXT NOT NULL,
    password TEXT NOT NULL,
    UNIQUE (provider, email)
  ) STRICT, WITHOUT ROWID;

  -- What apps got from a provider to sign somebody in, once; kept as a hash.
  CREATE TABLE provider_grants (
    key BLOB PRIMARY KEY,
    account_id TEXT NOT NULL REFERENCES provider_accounts ON DELETE CASCADE,
    created INTEGER NOT NULL
  ) STRICT, WITHOUT ROWID;

  -- Who signs in from elsewhere: from a provider, or from a learning platform.
  CREATE TABLE linked_accounts (
    issuer TEXT NOT NULL,
    subject TEXT NOT NULL,
    user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    PRIMARY KEY (issuer, subject)
  ) STRICT, WITHOUT ROWID;

  -- Launches from learning platforms that are young enough to be tried a second time.
  CREATE TABLE launches (
    platform TEXT NOT NULL,
    nonce TEXT NOT NULL,
    time INTEGER NOT NULL,
    PRIMARY KEY (platform, nonce)
  ) STRICT, WITHOUT ROWID;
  `,
  `
  -- What devices are to hear of. One that was taken stays for a while: it may not have arrived.
  CREATE TABLE push_messages (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    uuid TEXT NOT NULL REFERENCES push_subscriptions ON DELETE CASCADE,
    message TEXT NOT NULL,
    is_taken INTEGER NOT NULL DEFAULT 0,
    created INTEGER NOT NULL
  ) STRICT;
  CREATE INDEX push_messages_by_device ON push_messages (uuid, id);
  `,
  `
  CREATE TABLE password_resets (
    key BLOB PRIMARY KEY,
    user_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    created INTEGER NOT NULL
  ) STRICT, WITHOUT ROWID;

  -- Of two users the one with the smaller id is the first.
  CREATE TABLE conversations (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    first_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    second_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    UNIQUE (first_id, second_id)
  ) STRICT;
  CREATE INDEX conversations_by_second ON conversations (second_id);

  CREATE TABLE messages (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    conversation_id INTEGER NOT NULL REFERENCES conversations ON DELETE CASCADE,
    author_id INTEGER NOT NULL REFERENCES users ON DELETE CASCADE,
    text TEXT NOT NULL,
    created INTEGER NOT NULL,
    is_read INTEGER NOT NULL DEFAULT 0
  ) STRICT;
  CREATE INDEX messages_by_conversation ON messages (conversation_id, id);
  `,
  `
  CREATE INDEX messages_unread ON messages (conversation_id) WHERE is_read = 0;
  `,
  `
  -- Songs as sound. A mix without files has been put aside, and can be made again.
  CREATE TABLE mixes (
    project_id TEXT NOT NULL REFERENCES projects ON DELETE CASCADE,
    -- That of the last journal entry in it.
    number INTEGER NOT NULL,
    files TEXT,
    -- Seconds.
    duration REAL NOT NULL,
    PRIMARY KEY (project_id, number)
  ) STRICT, WITHOUT ROWID;

  -- What a mix was last asked for, and whether it came about.
  CREATE TABLE mix_requests (
    project_id TEXT PRIMARY KEY REFERENCES projects ON DELETE CASCADE,
    number INTEGER NOT NULL,
    time INTEGER NOT NULL
  ) STRICT, WITHOUT ROWID;
  `,
  `
  -- The content that was still on its way when it was made: a JSON list of the ids in the journal.
  ALTER TABLE mixes ADD COLUMN lacking TEXT NOT NULL DEFAULT '[]';
  `,
  `
  -- When somebody last wanted to hear it.
  ALTER TABLE mixes ADD COLUMN wanted INTEGER NOT NULL DEFAULT 0;
  UPDATE mixes SET wanted = unixepoch() * 1000;

  -- Projects that newcomers were given. Up to this number of the journal all with the same song are the same.
  CREATE TABLE given_songs (
    project_id TEXT PRIMARY KEY REFERENCES projects ON DELETE CASCADE,
    song TEXT NOT NULL,
    number INTEGER NOT NULL
  ) STRICT, WITHOUT ROWID;
  CREATE INDEX given_songs_by_song ON given_songs (song, number);
  `,
  `
  -- Accounts that a provider itself tells of have no password here, and no address unless it is known to be theirs.
  DROP TABLE provider_grants;
  ALTER TABLE provider_accounts RENAME TO old_provider_accounts;
  CREATE TABLE provider_accounts (
    id TEXT PRIMARY KEY,
    provider TEXT NOT NULL,
    email TEXT NOT NULL COLLATE NOCASE,
    name TEXT NOT NULL,
    password TEXT
  ) STRICT, WITHOUT ROWID;
  INSERT INTO provider_accounts SELECT id, provider, email, name, password FROM old_provider_accounts;
  DROP TABLE old_provider_accounts;
  CREATE UNIQUE INDEX provider_accounts_by_email ON provider_accounts (provider, email)
    WHERE password IS NOT NULL;

  CREATE TABLE provider_grants (
    key BLOB PRIMARY KEY,
    account_id TEXT NOT NULL REFERENCES provider_accounts ON DELETE CASCADE,
    created INTEGER NOT NULL
  ) STRICT, WITHOUT ROWID;
  `,
  `
  -- Whether notes of several people have yet to be brought together in it. Songs don't open from it then.
  ALTER TABLE snapshots ADD COLUMN awaits_merge INTEGER NOT NULL DEFAULT 0;
  `,
  `
  -- Each message that is sent deletes those that have waited too long.
  CREATE INDEX push_messages_by_age ON push_messages (created);
  `,
  `
  -- Texts take little room packed. Those of before stand in the old column.
  ALTER TABLE contents ADD COLUMN packed BLOB;
  `,
  `
  -- When a provider or a learning platform said whose session it is, if one did.
  ALTER TABLE sessions ADD COLUMN vouched INTEGER;
  `,
  `
  -- What each member has written of long edits. Short ones are no burden.
  CREATE INDEX long_edits ON journal (project_id, user_id, octet_length(commands))
    WHERE octet_length(commands) > 1000;
  `,
]
