#include "screens/user/legal/UIUserAgreementAndPrivacyPolicy.h"

CLASS_MEMBERS(UIUserAgreementAndPrivacyPolicy, UIBase, Open)
