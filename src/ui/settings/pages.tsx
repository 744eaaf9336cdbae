/** The pages of the settings that are lists of rows, and no more. */
import { appearanceRows, chatRows } from '../../messaging/actions/setting-rows';
import { SettingRows } from './SettingRows';

export const SettingsCategoryChat = () => <SettingRows rows={chatRows} />;
export const SettingsCategoryAppearance = () => <SettingRows rows={appearanceRows} />;
