BEGIN TRANSACTION;
CREATE TABLE accounts (
    id INTEGER PRIMARY KEY AUTOINCREMENT, created INTEGER, inviteCode TEXT UNIQUE, invitedBy INTEGER,
    nickName TEXT DEFAULT '', locationName TEXT DEFAULT '', brief TEXT DEFAULT '', avatarUrl TEXT DEFAULT '',
    fontName TEXT DEFAULT '', lineSpace INTEGER DEFAULT 0, fontSpeed INTEGER DEFAULT 0,
    freeDiamond INTEGER DEFAULT 30, paidDiamond INTEGER DEFAULT 0,
    freeTicket INTEGER DEFAULT 5, paidTicket INTEGER DEFAULT 0, ticketRecoveryEndTime INTEGER DEFAULT 0,
    interactionsSeen INTEGER DEFAULT 0, hasEvaluated INTEGER DEFAULT 0);
INSERT INTO "accounts" VALUES(1,1798570428130,'NQQQDT23',NULL,'','','','','',0,0,36,0,4,0,0,0,0);
CREATE TABLE arrivals (mail INTEGER, device TEXT, PRIMARY KEY (mail, device));
INSERT INTO "arrivals" VALUES(1,'phone');
INSERT INTO "arrivals" VALUES(2,'phone');
CREATE TABLE bag (
    id INTEGER PRIMARY KEY AUTOINCREMENT, account INTEGER, prop INTEGER, expires INTEGER DEFAULT 0);
INSERT INTO "bag" VALUES(1,1,3,0);
CREATE TABLE bindings (
    platform INTEGER, uid TEXT, account INTEGER, device TEXT, PRIMARY KEY (platform, uid, device));
CREATE TABLE chapterPrices (
    account INTEGER, book TEXT, chapter INTEGER, tickets INTEGER, PRIMARY KEY (account, book, chapter));
INSERT INTO "chapterPrices" VALUES(1,'jumps',13,1);
INSERT INTO "chapterPrices" VALUES(1,'plain',22,1);
CREATE TABLE chapters (book TEXT, chapter INTEGER, name TEXT, number INTEGER, PRIMARY KEY (book, chapter));
INSERT INTO "chapters" VALUES('jumps',11,'',1);
INSERT INTO "chapters" VALUES('jumps',12,'',2);
INSERT INTO "chapters" VALUES('jumps',13,'',3);
INSERT INTO "chapters" VALUES('plain',21,'',1);
INSERT INTO "chapters" VALUES('plain',22,'',2);
INSERT INTO "chapters" VALUES('plain',23,'',3);
CREATE TABLE choicePrices (
    book TEXT, chapter INTEGER, choice TEXT, diamonds INTEGER, PRIMARY KEY (book, chapter, choice, diamonds));
INSERT INTO "choicePrices" VALUES('jumps',11,'5',8);
CREATE TABLE choices (
    account INTEGER, book TEXT, chapter INTEGER, row TEXT, key TEXT, diamond INTEGER, info TEXT,
    PRIMARY KEY (account, book, chapter, row, key));
INSERT INTO "choices" VALUES(1,'jumps',11,'5','p',8,'{}');
CREATE TABLE comments (
    id INTEGER PRIMARY KEY AUTOINCREMENT, book TEXT, parent INTEGER DEFAULT 0, answered INTEGER DEFAULT 0,
    account INTEGER, nickName TEXT DEFAULT '', avatarUrl TEXT DEFAULT '', text TEXT, time INTEGER,
    likes INTEGER DEFAULT 0, dislikes INTEGER DEFAULT 0);
CREATE TABLE counted (book TEXT PRIMARY KEY);
CREATE TABLE devices (id TEXT PRIMARY KEY, account INTEGER, current INTEGER, pushCode TEXT);
INSERT INTO "devices" VALUES('phone',1,1,'');
CREATE TABLE done (
    account INTEGER, what TEXT, key TEXT, time INTEGER, PRIMARY KEY (account, what, key));
INSERT INTO "done" VALUES(1,'day','20816',1798570428130);
INSERT INTO "done" VALUES(1,'login','phone',1798570428130);
INSERT INTO "done" VALUES(1,'finished','jumps/11',1798570428241);
INSERT INTO "done" VALUES(1,'finished','plain/21',1798570428253);
CREATE TABLE finished (account INTEGER, book TEXT, chapter INTEGER, PRIMARY KEY (account, book, chapter));
INSERT INTO "finished" VALUES(1,'jumps',11);
INSERT INTO "finished" VALUES(1,'plain',21);
CREATE TABLE mails (
    id INTEGER PRIMARY KEY AUTOINCREMENT, account INTEGER, title TEXT, sender TEXT, content TEXT,
    time INTEGER, expires INTEGER, props TEXT, received INTEGER DEFAULT 0, status INTEGER DEFAULT 0);
INSERT INTO "mails" VALUES(1,1,'Thank you for coming','The Vorelle team','',1798570428130,9999999999999,'[[1, 10], [3, 1]]',1,2);
INSERT INTO "mails" VALUES(2,1,'A ticket for the ferry','Lantern Quarter','',1798570428130,9999999999999,'[[4, 1]]',1,1);
CREATE TABLE reading (
    account INTEGER, book TEXT, chapter INTEGER DEFAULT 1, row TEXT DEFAULT '0', percentage INTEGER DEFAULT 0,
    chapterDone INTEGER DEFAULT 0, bookDone INTEGER DEFAULT 0, openedAt INTEGER DEFAULT 0, savedAt INTEGER DEFAULT 0,
    collectedAt INTEGER DEFAULT 0, dayTicketEnd INTEGER DEFAULT 0, voted INTEGER DEFAULT 0,
    selected INTEGER DEFAULT 0, version TEXT DEFAULT '',
    PRIMARY KEY (account, book));
INSERT INTO "reading" VALUES(1,'jumps',13,'0',0,0,0,1798570428189,1798570428218,0,0,0,13,'');
INSERT INTO "reading" VALUES(1,'plain',22,'20',40,0,0,1798570428305,1798570428338,0,0,0,0,'["1", "1", {}]');
CREATE TABLE records (time INTEGER, source TEXT, record TEXT);
CREATE TABLE reports (comment INTEGER, account INTEGER, PRIMARY KEY (comment, account));
CREATE TABLE since (
    account INTEGER, book TEXT, chapter INTEGER, kind INTEGER, name TEXT, value TEXT,
    PRIMARY KEY (account, book, chapter, kind, name));
CREATE TABLE soundRecords (folder TEXT PRIMARY KEY, text BLOB);
INSERT INTO "soundRecords" VALUES('/books/jumps',X'7B227469636B657473223A20312C20226368617074657273223A205B7B22636861707465724964223A2031312C2022707269636573223A207B2235223A20387D7D2C207B22636861707465724964223A2031327D2C207B22636861707465724964223A2031337D5D7D0A');
INSERT INTO "soundRecords" VALUES('/books/plain',X'7B227469636B657473223A20312C20226368617074657273223A205B7B22636861707465724964223A2032317D2C207B22636861707465724964223A2032327D2C207B22636861707465724964223A2032337D5D7D0A');
CREATE TABLE unlocked (
    account INTEGER, book TEXT, chapter INTEGER, tickets INTEGER, PRIMARY KEY (account, book, chapter));
INSERT INTO "unlocked" VALUES(1,'jumps',11,0);
INSERT INTO "unlocked" VALUES(1,'plain',21,0);
INSERT INTO "unlocked" VALUES(1,'plain',22,1);
CREATE TABLE unplaced (book TEXT PRIMARY KEY);
CREATE TABLE variables (
    account INTEGER, book TEXT, chapter INTEGER, kind INTEGER, name TEXT, value TEXT,
    PRIMARY KEY (account, book, chapter, kind, name));
INSERT INTO "variables" VALUES(1,'plain',22,0,'trust','"2"');
CREATE TABLE votes (
    comment INTEGER, account INTEGER, attitude INTEGER, time INTEGER, PRIMARY KEY (comment, account));
CREATE INDEX comments_of_book ON comments (book, parent);
CREATE INDEX comments_of_account ON comments (account);
CREATE INDEX mails_of_account ON mails (account);
CREATE INDEX bag_of_account ON bag (account);
DELETE FROM "sqlite_sequence";
INSERT INTO "sqlite_sequence" VALUES('comments',32);
INSERT INTO "sqlite_sequence" VALUES('accounts',1);
INSERT INTO "sqlite_sequence" VALUES('mails',4);
INSERT INTO "sqlite_sequence" VALUES('bag',1);
COMMIT;
PRAGMA user_version = 6;
