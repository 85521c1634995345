/*
 * Lists the members of the agreement panel, based on UIBase.
 */
#include "screens/user/UIUserAgreementAndPrivacyPolicy.h"

CLASS_MEMBERS(UIUserAgreementAndPrivacyPolicy, UIBase, Open)
