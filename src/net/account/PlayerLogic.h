#pragma once

// The reader's profile and currencies, and when to ask for a rating of the app.

#include <memory>
#include <string>
#include <vector>

#include "app/EventManager.h"
#include "engine/render/Sprite.h"
#include "hotfix/ScriptBase.h"
#include "net/account/Bank.h"

class NetProtocol;
namespace engine {
class Image;
}
namespace Resource {
class SpriteAtlas;
}

// Its setters tell the screens.
class PlayerData : public core::Object {
    CLASS_TYPE(PlayerData)

public:
    const std::string& name() const { return _name; }
    void SetName(const std::string& name);
    const std::string& imgUrl() const { return _imgUrl; }  // "-1": the usual head
    void SetImgUrl(const std::string& url);
    const std::string& position() const { return _position; }
    void SetPosition(const std::string& position);
    std::string introduce;
    std::string showIntroduce() const;

    int collectCount() const { return _collectCount; }
    int commentCount() const { return _commentCount; }
    int giveLikeCount() const { return _giveLikeCount; }
    void SetCollectCount(int count);
    void SetCommentCount(int count);
    void SetGiveLikeCount(int count);
    int followingCount = 0, followerCount = 0, storiesCount = 0;

    const std::shared_ptr<Bank> bank = std::make_shared<Bank>();

private:
    std::string _name, _imgUrl = "-1", _position = "None";
    int _collectCount = 0, _commentCount = 0, _giveLikeCount = 0;
};

class PlayerLogic : public HotFix::ScriptBase {
    CLASS_TYPE(PlayerLogic)

public:
    static inline PlayerLogic* instance = nullptr;
    static inline std::shared_ptr<PlayerData> playerData;

    PlayerLogic() { playerData = std::make_shared<PlayerData>(); }
    ~PlayerLogic() override { playerData.reset(); }

    void Init();

    std::int64_t diamond() const { return playerData->bank->diamond(); }
    std::int64_t bookCoupons() const { return playerData->bank->bookcoupons(); }
    bool DiamondEnough(int price) const { return playerData->bank->DiamondEnough(price); }
    bool BookCouponsEnough(int price) const { return playerData->bank->BookCouponsEnough(price); }

    // --- Heads: "-1" or nothing for the usual one, a web address, or a name in the atlas.
    std::shared_ptr<Resource::SpriteAtlas> headAtlas;
    engine::SpriteRef defaultSprite, headSprite;
    void LoadHeadAtlas();
    void SetHead(const std::string& imgUrl);
    void GetHeadIcon(engine::Image* image, const std::string& imgUrl);
    void LoadHeadSuccess(const engine::SpriteRef& sprite);

    // --- Asking for a rating
    bool isEvaluate = false;  // the reader has given one
    int showEvaluateCount = 0, readChapterCount = 0, evaluateIntervaldays = 0;
    void CheckNeedShowEvaluate();  // whenever a book was left
    void ShowEvaluate();

    void RequestInformation(const std::vector<std::string>& keys);

private:
    void GetEvaluateInfo(NetProtocol& protocol);
    void UpdatePlayerBank(NetProtocol& protocol);
    void OnReset(int event, const EventArgs& args);
    void ConsumeDiamond(int event, const EventArgs& args);

    std::string wantedHead;  // the last one that was asked for
};
