// The options of the style panel.
import { mergeMediaSubtitleStyle } from './style'
import type { MediaSubtitleStyle, SubtitleAnimation } from './types'

/** The key of an interface text, and its Simplified Chinese form. */
type Label = [key: string, text: string]

/**
 * The ids are the values of `animationPreset` in a style. Merging a style turns every value except
 * 'fade', 'pop' and 'slide-up' into 'none', so a new option also needs to be added to toAnimation
 * and to the switch in the motion module; otherwise choosing it would show no motion.
 */
export const MEDIA_SUBTITLE_ANIMATION_OPTIONS: { id: SubtitleAnimation; label: Label }[] = [
  { id: 'none', label: ['sivu659', '无'] },
  { id: 'fade', label: ['sivu660', '淡入'] },
  { id: 'pop', label: ['sivu661', '弹入'] },
  { id: 'slide-up', label: ['sivu662', '上滑'] },
]

/** Names are shown in their own font; values are stored. */
export const MEDIA_SUBTITLE_FONT_OPTIONS: { name: string; value: string }[] = [
  { name: 'Arial', value: 'Arial, sans-serif' },
  { name: 'Helvetica', value: 'Helvetica, Arial, sans-serif' },
  { name: 'Helvetica Neue', value: '"Helvetica Neue", sans-serif' },
  { name: 'Times New Roman', value: '"Times New Roman", Times, serif' },
  { name: 'Courier New', value: '"Courier New", Courier, monospace' },
  { name: 'Consolas', value: 'Consolas, monospace' },
  { name: 'Verdana', value: 'Verdana, Geneva, sans-serif' },
  { name: 'Georgia', value: 'Georgia, serif' },
  { name: 'Impact', value: 'Impact, Charcoal, sans-serif' },
  { name: 'Comic Sans MS', value: '"Comic Sans MS", cursive, sans-serif' },
  { name: 'Trebuchet MS', value: '"Trebuchet MS", Helvetica, sans-serif' },
  { name: 'Palatino', value: 'Palatino, "Palatino Linotype", serif' },
  { name: 'Garamond', value: 'Garamond, serif' },
  { name: 'Bookman', value: 'Bookman, "Bookman Old Style", serif' },
  { name: 'Tahoma', value: 'Tahoma, Geneva, sans-serif' },
  { name: 'Lucida Console', value: '"Lucida Console", Monaco, monospace' },
  { name: 'Roboto', value: 'Roboto, Arial, sans-serif' },
  { name: 'Poppins', value: 'Poppins, Arial, sans-serif' },
  { name: 'Nunito', value: 'Nunito, Arial, sans-serif' },
  { name: 'Arial Rounded MT Bold', value: '"Arial Rounded MT Bold", Arial, sans-serif' },
  { name: 'Brush Script MT', value: '"Brush Script MT", cursive' },
  { name: 'Songti / 宋体', value: 'SimSun, "Songti SC", STSong, serif' },
  { name: 'Heiti / 黑体', value: 'SimHei, "Heiti SC", STHeiti, sans-serif' },
  { name: 'Microsoft YaHei / 微软雅黑', value: '"Microsoft YaHei", "微软雅黑", sans-serif' },
  { name: 'Kaiti / 楷体', value: 'KaiTi, "Kaiti SC", STKaiti, serif' },
  { name: 'PingFang / 苹方', value: '"PingFang SC", "Hiragino Sans GB", sans-serif' },
  { name: 'Source Han Sans / 思源黑体', value: '"Source Han Sans SC", "Noto Sans SC", sans-serif' },
  { name: 'Source Han Serif / 思源宋体', value: '"Source Han Serif SC", "Noto Serif SC", serif' },
  { name: 'Noto Sans SC', value: '"Noto Sans SC", sans-serif' },
]

/**
 * The id isn't part of the style, so a style copied from a preset doesn't tell where it came from;
 * finding that out takes a comparison of the fields.
 */
export interface SubtitlePreset {
  id: string
  label: Label
  /** Complete, so choosing a preset also resets the width and the motion. */
  style: MediaSubtitleStyle
}

/**
 * Takes only what differs from the default style; the merge fills in the rest and limits the
 * numbers. 'cinema', for example, names no background and gets '#000000' at an opacity of 0.32,
 * with a width of 75 percent. A change of the defaults therefore changes presets too, and a color
 * that isColor rejects gives way to the default one without an error.
 */
const preset = (id: string, label: Label, style: Partial<MediaSubtitleStyle>): SubtitlePreset => ({
  id,
  label,
  style: mergeMediaSubtitleStyle(style),
})

/**
 * 'classic' passes an empty object and so equals the default style. Sizes refer to the reference
 * height of 720: in a frame 1080 pixels high, the font size 36 of 'podcast' becomes 54 and its
 * stroke of 2.5 becomes 3.75. Each font family is spelled exactly like a value in the font
 * options, so that comparing the strings finds the matching option; another order of the fallback
 * fonts would match none.
 */
export const MEDIA_SUBTITLE_PRESETS: SubtitlePreset[] = [
  preset('classic', ['sivu663', '经典白字黑边'], {}),
  preset('podcast', ['sivu664', '播客感粗字样式'], {
    textColor: '#FFF4D6',
    strokeColor: '#171717',
    strokeWidth: 2.5,
    backgroundColor: '#111111',
    backgroundOpacity: 0.4,
    fontSize: 36,
    fontFamily: '"Trebuchet MS", Helvetica, sans-serif',
    yPercent: 9,
  }),
  preset('cinema', ['sivu665', '电影感低位字幕'], {
    textColor: '#F8F3E7',
    strokeColor: '#111111',
    strokeWidth: 1.5,
    fontSize: 30,
    fontFamily: '"Times New Roman", Times, serif',
    yPercent: 6,
  }),
  preset('headline', ['sivu666', '顶部标题式字幕'], {
    strokeColor: '#0F172A',
    backgroundColor: '#0F172A',
    backgroundOpacity: 0.36,
    fontSize: 28,
    fontFamily: '"Noto Sans SC", sans-serif',
    anchor: 'top',
    yPercent: 8,
  }),
  preset('mint', ['sivu667', '清爽浅绿高亮'], {
    textColor: '#D9FFF1',
    strokeColor: '#09332B',
    backgroundColor: '#062A22',
    backgroundOpacity: 0.34,
    fontFamily: '"PingFang SC", "Hiragino Sans GB", sans-serif',
    yPercent: 11,
  }),
  preset('gold', ['sivu668', '金色重点字幕'], {
    textColor: '#FFD76A',
    strokeColor: '#221A08',
    strokeWidth: 2.5,
    backgroundColor: '#221A08',
    backgroundOpacity: 0.36,
    fontSize: 34,
    fontFamily: 'Georgia, serif',
  }),
]
