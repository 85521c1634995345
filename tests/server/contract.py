"""What the app may count on: a request of each kind, in an order in which a new reader can send them, and the least that
the "data" of its reply holds.

A form is a type, a value that must be just so, a dict of forms, or [FORM] for a list whose rows all have that form;
it must have a row, unless it is Maybe([FORM]). A request may be a function of the replies so far.
"""


class Maybe(list):
    pass


class Time:
    """Milliseconds since 1970, or 0."""


def of(form, names):
    return dict.fromkeys(names.split(), form)


def page(row, rows=list):
    return {**of(int, "currentPage totalPage"), "rows": rows([row])}


def faults(value, form, path):
    """Tells each place where the value differs from the form."""
    if isinstance(form, dict) and isinstance(value, dict):
        for name, inner in form.items():
            yield from faults(value.get(name), inner, f"{path}.{name}")
    elif isinstance(form, list) and isinstance(value, list) and (value or isinstance(form, Maybe)):
        for row in value:
            yield from faults(row, form[0], path + "[]")
    elif not _fits(value, form):
        yield f"{path} is {value!r}, not {form}"


def _fits(value, form):
    if form is Time:
        return type(value) is int and (value == 0 or 10**12 < value < 10**13)
    if isinstance(form, type):
        return type(value) is form and (form is not int or -2**31 <= value < 2**31)
    return type(value) is type(form) and value == form


ID, PREVIEW_ID = "lantern-quarter", "ink-for-maps-that-lie"
THE_BOOK, THE_PREVIEW = {"bookId": ID}, {"bookId": PREVIEW_ID}
FIRST_CHAPTER = {**THE_BOOK, "chapterId": "101"}
FIRST_PAGE = {"currentPage": 1}
UNANSWERED = None

BANK = {**of(int, "freeDiamond paidDiamond freeTicket paidTicket"), "ticketRecoveryEndTime": Time}
LOGIN = {**BANK, **of(bool, "isFirst hasActivity"), **of(str, "nickName locationName brief avatarUrl fontName"),
         **of(int, "favouriteCnt commentCnt likesCnt lineSpace fontSpeed")}
BOOK = {**of(str, "bookId bookName brief tags categorys updateWeekday"), **of(int, "updateStatus seq score"),
        "updateTime": Time}
COMMENT = {**of(int, "id attitude likesCnt boosCnt cmntCnt"), **of(str, "userId nickName avatarUrl bookId commentText"),
           "createTime": Time}
PROP = {"propId": int, "icon": str, "qty": int}
ITEM = {**of(int, "bagItemId propId propType iconIndex limitMinute remainSecond"),
        **of(str, "propName brief icon txtAttr1"), "endTime": Time}
GIVEN = {"propList": [{**ITEM, "quantity": int}]}
STATUS = of(bool, "rewardStatus receiveStatus")
TASK = {**of(int, "taskId taskType taskNum targetNum"), "taskName": str, **STATUS, "propsList": [PROP]}
ACHIEVEMENT = {"achieveId": int, **of(str, "bookId description"), **of(bool, "get receive")}
ACTIVITY = {**of(str, "activityType activityId picUrl"), "activitySeq": int}


def comments(book, submit, delete, listing, judge, report):
    def mine(replies):
        return {**book, "commentId": replies[submit]["commentId"]}

    return [
        (submit, {**book, "commentText": "Seven corners."}, {**book, "commentId": int}),
        (listing, {**book, "type": 1, **FIRST_PAGE}, {**book, "type": 1, "page": page(COMMENT)}),
        (judge, lambda replies: {**mine(replies), "attitude": 1}, {}),
        (report, mine, {}),
        (1106, FIRST_PAGE, {"page": page(COMMENT)}),
        (1107, FIRST_PAGE, {"page": page(COMMENT)}),
        (delete, mine, {**book, "commentId": int})]


def my_reply(replies):
    return {**THE_BOOK, "cmntId": 1, "secondCommentId": replies[1101]["commentId"]}


def bag_item(kind):
    return lambda replies: {**THE_BOOK, "bagItemIds": next(
        str(item["bagItemId"]) for item in replies[1086]["bagPropList"] if item["propType"] == kind)}


CONTRACT = [
    # The start and the account
    (1040, {"platform": 1, "deviceId": "phone"},
     {"appVersionList": [{**of(str, "appVersion downUrl"), **of(bool, "compatible newest"), "platform": 1}]}),
    (1141, {"infoKeys": "common,mainIndex"}, {"infoList": [of(str, "infoKey infoValue")]}),
    (1105, {"logId": "GetInformation"}, UNANSWERED),
    (1001, {"deviceId": "phone"}, LOGIN),
    (1008, {"brief": "Reads at night."}, {}),
    (1121, {"fontName": "Serif", "lineSpace": 2, "fontSpeed": 1}, UNANSWERED),
    (1004, {"thirdPlatform": "1", **of("x", "thirdUid thirdAccount thirdToken thirdAvatar")},
     {**LOGIN, "brief": "Reads at night.", "lineSpace": 2}),
    (1001, {"deviceId": "phone", "thirdPlatform": 1, "thirdUid": "x"}, LOGIN),
    (1061, {"deviceId": "phone"}, {}),
    (1060, {"pushCode": "x"}, {}),
    (1033, {}, UNANSWERED),
    (1032, {}, {"hasEvaluated": True, **of(int, "timesN chapterN dayN")}),

    # Reading
    (1003, {**THE_BOOK, "isFirst": False, "enter": False},
     {**THE_BOOK, "enterable": True, **of(str, "chapterName chapterBrief brief"),
      **of(int, "readChapterId readMainChptNo chapterMax chapterCnt coinCnt dayTicketRemain"),
      **of(bool, "purchased isChapterComplete isBookComplete verChanged")}),
    (1014, {**THE_BOOK, "favourite": 1}, {**THE_BOOK, "favourite": True, "updateTime": Time}),
    (1025, {**THE_BOOK, "chapterId": 101}, {"enterable": True}),
    (1013, THE_BOOK, {**THE_BOOK, "verChanged": False}),
    (1006, THE_BOOK, {"rowNo": "0", **of(int, "mainChptNo subChptNo chapterId"), "varList": list, "optionList": list,
                      **of(str, "chapterVer contentUpdateTime")}),
    (1028, {}, {"open": False, **of(int, "viewTimes intervalSeconds"), "nextTimestamp": Time}),
    (1095, {**THE_BOOK, "info": "LoadInit"}, UNANSWERED),
    (1027, {**THE_BOOK, "varType": 0, "varName": "trust", "varValue": "1"}, {}),
    (1130, {**FIRST_CHAPTER, "rowNo": "34", "keyName": "p", "diamond": 6}, {"checkResult": True}),
    (1030, {**FIRST_CHAPTER, "rowNo": "34", "keyName": "p", "info": {}, "diamond": 6, "viewAdv": 0}, {"viewAdv": 0}),
    (1005, {**FIRST_CHAPTER, "rowNo": "40", "percentage": 30}, of(str, "updateTime")),
    (1085, THE_BOOK, {**THE_BOOK, "percentage": 10}),
    (1056, {**THE_BOOK, "achieveId": "2"}, UNANSWERED),
    (1012, {**THE_BOOK, "mainChptNo": "3", "subChptNo": "0"}, UNANSWERED),
    (1010, FIRST_CHAPTER, {"nextChapter": True, "chapterId": 103, "purchased": True,
                           **of(int, "ticketCnt dayTicketRemain")}),
    (1024, {**THE_BOOK, "chapterId": 103}, THE_BOOK),
    (1053, {**THE_BOOK, "endTag": "both_banks"}, {}),
    (1110, THE_BOOK, {"isFinishBook": True, "dayTicketBook": BOOK}),
    (1054, THE_BOOK, {**THE_BOOK, "posterList": [{**ACHIEVEMENT, "picUrl": str}], "extraList": list,
                      "otherList": [{**ACHIEVEMENT, **of(int, "freeDiamond freeTicket")}]}),
    (1055, {**THE_BOOK, "achieveId": 2}, {**THE_BOOK, "achieveId": 2, "rewardType": 0}),
    (1020, THE_BOOK, THE_BOOK),
    (1019, THE_BOOK, THE_BOOK),
    (1037, THE_PREVIEW, {**THE_PREVIEW, "voteCnt": int}),
    (1036, THE_PREVIEW, {**THE_PREVIEW, **of(str, "bookName outlineContent"), "voted": True, "voteCnt": int}),

    # The library
    (900, {}, {"bookList": [BOOK]}),
    (1002, {}, {"shelf": [{**of(int, "columnId columnSeq columnType columnStyle"), "columnTopic": str,
                           "bookList": [BOOK]}], "lastThreeBooks": [BOOK], "carouselBook": [BOOK],
                "today": [{"showType": 1, **of(str, "roleName bookId buttonText brief")}]}),
    (1021, {}, {"firstRecommend": [BOOK]}),
    (1092, {}, {"todaySpecList": [{
        **of(int, "id seq mainTitleSize subTitleSize briefSize"), "move": bool,
        **of(str, "mainPic mainTitle subTitle brief mainTitleColor subTitleColor briefColor")}]}),
    (1093, {"specId": 1}, {"todaySpecContent": {"id": 1, "bookList": [{"bookId": str}],
                                                **of(str, "content1 content2 content3 image1 image2 image3")}}),
    (1080, {}, {"allBookHeat": [{**of(str, "bookId bookName"), **of(int, "minHeat maxHeat heatStatus"),
                                 **of(bool, "new hot")}],
                "allSearchKeywordBook": [{"keyword": str, "weight": int, "bookList": [BOOK]}]}),
    (1081, {"searchContent": "lanterns"}, UNANSWERED),
    (1090, {}, {"categoryList": [{**of(str, "catName colorStart colorEnd"), **of(int, "catId catSeq")}]}),
    (1091, {"catName": "Sea"}, {"catName": "Sea", "bookList": [BOOK]}),
    (1094, {}, {"historyReadBooks": [THE_BOOK]}),
    (1097, {}, {"leaveRecommendConfig": of(int, "bookPopTimes lobbyPopTimes continueTimes"),
                "recommendBookList": [BOOK]}),
    (1122, {}, {"popupRecommendation": [of(str, "bookId txt1 pic1")], "userRegisterDays": 0}),

    # Comments
    *comments(THE_BOOK, 1042, 1043, 1044, 1045, 1046),
    *comments(THE_PREVIEW, 1062, 1063, 1064, 1065, 1066),
    (1123, {"cmntId": 1}, {"bookCmnt": COMMENT}),
    (1101, {**THE_BOOK, "cmntId": 1, "commentText": "Eight."}, {**THE_BOOK, "commentId": int}),
    (1100, {**THE_BOOK, "cmntId": 1, **FIRST_PAGE},
     {**THE_BOOK, "page": {"cmntId": 1, "datas": page({**COMMENT, "cmntId": 1, "beCmntdNickName": str})}}),
    (1102, lambda replies: {**my_reply(replies), "attitude": 2}, {}),
    (1104, my_reply, {}),
    (1103, my_reply, {**THE_BOOK, "cmntId": 1, "secondCommentId": int}),
    (1108, FIRST_PAGE, {"page": page({**COMMENT, "interactionType": int, "parentCommentText": str}, Maybe)}),
    (1109, {}, {"interactStatus": bool}),

    # Mail and the bag
    (1114, {}, {"mailList": [{"inId": int, **of(str, "mailTitle creatorName content1"),
                              **of(Time, "rcvTime expireTime"), "propsToList": Maybe([PROP])}]}),
    (1111, {"inId": "1,2", "statusType": 0}, {}),
    (1114, {"all": True}, {"mailList": [{"inId": int}]}),
    (1112, {"inId": 1}, {"inId": 1, "propsList": [PROP]}),
    (1113, {}, {"inId": 0}),
    (1096, {"redeemCode": "FERRY"}, GIVEN),
    (1086, {}, {"bagPropList": [ITEM]}),
    (1087, bag_item(2), GIVEN),
    (1087, bag_item(3), {"propList": list}),
    (1057, {}, {"dayTicketList": [{**THE_BOOK, "endTime": Time}]}),
    (1058, {}, {"dayTicketBooks": Maybe([str])}),

    # Activities
    (1031, {}, {
        "activityQuestionnaireList": [{**ACTIVITY, **of(str, "questionId questionName questionUrl"),
                                       **of(int, "doStatus freeDiamond")}],
        "activityFivestarPraiseList": [{**ACTIVITY, **of(str, "praiseId praiseName url")}],
        "activityAdvList": [{**ACTIVITY, **of(int, "advId viewTimes freeDiamond freeTicket"), "advName": str,
                             "nextTimestamp": Time}],
        "activitySimpleList": list, "activityLogin": ACTIVITY, "invitationCodeActivity": True}),
    (1034, {"questionId": "1"}, {}),
    (1035, {"questionId": "1"}, {}),
    (1038, {"advId": 1}, {}),
    (1015, {}, {"userActivityLoginRedPoint": True}),
    (1067, {}, {"activityLogin": {f"free{what}{day}": int for what in ("Diamond", "Ticket")
                                  for day in (1, 2, 3, 4, 5, 6, 7, 14, 21, 28)},
                "userLoginPeriodList": [of(int, "got received")]}),
    (1068, {}, of(int, "freeDiamond freeTicket")),
    (1116, {}, {**of(str, "inviterCode invitedCode"), "invitedStatus": True, "invitedNumber": 0,
                "countAwardList": [{**of(int, "awardId invitedNum diamondNum"), **STATUS}],
                "transmittedTask": [TASK], "completedTask": [TASK]}),
    (1120, {}, {"receiveStatus": False}),
]
