"""Comments on books, their replies, and what others did with them."""
from books import book_of
from messages import NOT_ALLOWED, NOT_FOUND, Refused, message, read_data
from store import HOUR

FIRST = read_data("comments")
ROWS = 10
LONGEST = 1000
LIKE, DISLIKE = 1, 2
ORDER = {0: "likes + (SELECT COUNT(*) FROM votes WHERE comment = comments.id AND attitude = 1) DESC, id DESC",
         1: "time DESC, id DESC"}


def add_first_comments(store):
    """A new database begins with the comments of other readers."""
    def add(comment, book, parent):
        return store.run(
            "INSERT INTO comments (book, parent, account, nickName, avatarUrl, text, time, likes, dislikes) "
            "VALUES (?, ?, 0, ?, ?, ?, ?, ?, ?)", book, parent, comment["nickName"], comment["avatarUrl"],
            comment["text"], int(store.now() - comment["hoursAgo"] * HOUR), comment["likes"],
            comment.get("dislikes", 0)).lastrowid

    if not store.one("SELECT 1 FROM comments"):
        for comment in FIRST:
            parent = add(comment, comment["book"], 0)
            for reply in comment.get("replies", []):
                add(reply, comment["book"], parent)


def _name(store, account):
    row = store.one("SELECT nickName, avatarUrl FROM accounts WHERE id = ?", account)
    return (row["nickName"] or f"UID{account}", row["avatarUrl"]) if row else ("", "")


def _author(store, comment):
    """Name and avatar. The first comments have no account behind them."""
    return _name(store, comment["account"]) if comment["account"] else (comment["nickName"], comment["avatarUrl"])


def _shown(reader, comment):
    store = reader.store
    votes = dict(store.all("SELECT attitude, COUNT(*) FROM votes WHERE comment = ? GROUP BY attitude", comment["id"]))
    name, avatar = _author(store, comment)
    shown = {
        "id": comment["id"], "userId": str(comment["account"] or f"reader{comment['id']}"), "nickName": name,
        "avatarUrl": avatar, "bookId": comment["book"], "likesCnt": comment["likes"] + votes.get(LIKE, 0),
        "boosCnt": comment["dislikes"] + votes.get(DISLIKE, 0), "commentText": comment["text"],
        "createTime": comment["time"], "attitude": store.value(
            "SELECT attitude FROM votes WHERE comment = ? AND account = ?", comment["id"], reader.id) or 0,
        "cmntCnt": store.value("SELECT COUNT(*) FROM comments WHERE parent = ?", comment["id"])}
    if comment["parent"]:
        answered = store.one("SELECT * FROM comments WHERE id = ?", comment["answered"])
        shown.update(cmntId=comment["parent"], beCmntdNickName=_author(store, answered)[0] if answered else "")
    return shown


def _page(reader, number, condition, *values, order="time DESC, id DESC"):
    count = reader.store.value(f"SELECT COUNT(*) FROM comments WHERE {condition}", *values)
    rows = reader.store.all(f"SELECT * FROM comments WHERE {condition} ORDER BY {order} LIMIT ? OFFSET ?", *values,
                            ROWS, ROWS * (max(number, 1) - 1))
    return {"currentPage": max(number, 1), "totalPage": -(-count // ROWS),
            "rows": [_shown(reader, row) for row in rows]}


def _find(reader, comment, parent=0):
    found = reader.store.one("SELECT * FROM comments WHERE id = ? AND parent = ?", comment, parent)
    if not found:
        raise Refused("This comment is gone.", NOT_FOUND)
    return found


def _submit(reader, book, text, parent=0, answered=0):
    text = text.strip()
    if not text or len(text) > LONGEST:
        raise Refused(f"A comment has 1 to {LONGEST} characters.")
    return reader.store.run(
        "INSERT INTO comments (book, parent, answered, account, text, time) VALUES (?, ?, ?, ?, ?, ?)",
        book, parent, answered, reader.id, text, reader.store.now()).lastrowid


def _delete(reader, comment):
    if comment["account"] != reader.id:
        raise Refused("Only its author can delete a comment.", NOT_ALLOWED)
    gone = "SELECT id FROM comments WHERE id = ?1 OR parent = ?1"
    for table in "votes", "reports":
        reader.store.run(f"DELETE FROM {table} WHERE comment IN ({gone})", comment["id"])
    reader.store.run("DELETE FROM comments WHERE id = ?1 OR parent = ?1", comment["id"])


def _judge(reader, comment, attitude):
    if attitude not in (0, LIKE, DISLIKE):
        raise Refused("There is no such attitude.")
    reader.store.run("DELETE FROM votes WHERE comment = ? AND account = ?", comment["id"], reader.id)
    if attitude:
        reader.store.run("INSERT INTO votes VALUES (?, ?, ?, ?)",
                         comment["id"], reader.id, attitude, reader.store.now())


def _report(reader, comment):
    reader.store.run("INSERT OR IGNORE INTO reports VALUES (?, ?)", comment["id"], reader.id)


@message(1044, 1064)
def comments_of_book(reader, bookId: str, type: int = 0, currentPage: int = 1):
    if type not in ORDER:
        raise Refused("There is no such list of comments.")
    return {"bookId": bookId, "type": type,
            "page": _page(reader, currentPage, "book = ? AND parent = 0", bookId, order=ORDER[type])}


@message(1042, 1062)
def submit(reader, bookId: str, commentText: str):
    return {"bookId": bookId, "commentId": _submit(reader, book_of(bookId)["bookId"], commentText)}


@message(1043, 1063)
def delete(reader, bookId: str, commentId: int):
    _delete(reader, _find(reader, commentId))
    return {"bookId": bookId, "commentId": commentId}


@message(1045, 1065)
def judge(reader, bookId: str, commentId: int, attitude: int):
    _judge(reader, _find(reader, commentId), attitude)


@message(1046, 1066)
def report(reader, bookId: str, commentId: int):
    _report(reader, _find(reader, commentId))


@message(1100)
def replies(reader, bookId: str, cmntId: int, currentPage: int = 1):
    _find(reader, cmntId)
    return {"bookId": bookId, "page": {"cmntId": cmntId, "datas": _page(reader, currentPage, "parent = ?", cmntId)}}


@message(1101)
def submit_reply(reader, bookId: str, cmntId: int, commentText: str, parentId: int = 0, beCmntdUserId: str = ""):
    comment = _find(reader, cmntId)
    if parentId:
        _find(reader, parentId, cmntId)
    return {"bookId": bookId, "commentId": _submit(reader, comment["book"], commentText, cmntId, parentId)}


@message(1102)
def judge_reply(reader, bookId: str, cmntId: int, secondCommentId: int, attitude: int):
    _judge(reader, _find(reader, secondCommentId, cmntId), attitude)


@message(1103)
def delete_reply(reader, bookId: str, cmntId: int, secondCommentId: int):
    _delete(reader, _find(reader, secondCommentId, cmntId))
    return {"bookId": bookId, "cmntId": cmntId, "secondCommentId": secondCommentId}


@message(1104)
def report_reply(reader, bookId: str, cmntId: int, secondCommentId: int):
    _report(reader, _find(reader, secondCommentId, cmntId))


@message(1106)
def own_comments(reader, currentPage: int = 1):
    return {"page": _page(reader, currentPage, "account = ?", reader.id)}


@message(1107)
def liked_comments(reader, currentPage: int = 1):
    return {"page": _page(reader, currentPage, "id IN (SELECT comment FROM votes WHERE account = ? AND attitude = 1)",
                          reader.id)}


@message(1123)
def one_comment(reader, cmntId: int):
    found = reader.store.one("SELECT * FROM comments WHERE id = ?", cmntId)
    if not found:
        raise Refused("This comment is gone.", NOT_FOUND)
    return {"bookCmnt": _shown(reader, found)}


# Replies to the reader's comments and to the reader's own replies, and likes of either, the latest first.
INTERACTIONS = """
    SELECT reply.id AS reply, mine.id AS mine, reply.account AS who, reply.time AS time
    FROM comments AS reply JOIN comments AS mine
    ON mine.id = CASE reply.answered WHEN 0 THEN reply.parent ELSE reply.answered END
    WHERE mine.account = ?1 AND reply.account <> ?1
    UNION ALL
    SELECT 0, mine.id, votes.account, votes.time FROM votes JOIN comments AS mine ON mine.id = votes.comment
    WHERE mine.account = ?1 AND votes.account <> ?1 AND attitude = 1
"""


@message(1108)
def interactions(reader, currentPage: int = 1):
    store = reader.store
    rows, page = [], max(currentPage, 1)
    count = store.value(f"SELECT COUNT(*) FROM ({INTERACTIONS})", reader.id)
    for row in store.all(f"SELECT * FROM ({INTERACTIONS}) ORDER BY time DESC LIMIT {ROWS} OFFSET ?2", reader.id,
                         ROWS * (page - 1)):
        mine = _shown(reader, store.one("SELECT * FROM comments WHERE id = ?", row["mine"]))
        if row["reply"]:
            answer = _shown(reader, store.one("SELECT * FROM comments WHERE id = ?", row["reply"]))
            rows.append({**answer, "interactionType": 1, "parentCommentText": mine["commentText"],
                         "beCmntdNickName": mine["nickName"]})
        else:
            name, avatar = _name(store, row["who"])
            rows.append({**mine, "interactionType": 0, "parentCommentText": "", "userId": str(row["who"]),
                         "nickName": name, "avatarUrl": avatar, "createTime": row["time"]})
    store.run("UPDATE accounts SET interactionsSeen = ? WHERE id = ?", store.now(), reader.id)
    return {"page": {"currentPage": page, "totalPage": -(-count // ROWS), "rows": rows}}


@message(1109)
def interactions_dot(reader):
    latest = reader.store.value(f"SELECT MAX(time) FROM ({INTERACTIONS})", reader.id) or 0
    return {"interactStatus": latest > reader.account["interactionsSeen"]}
