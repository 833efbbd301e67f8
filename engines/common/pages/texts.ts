/*
 * Builds the messages, in four languages, for a PDF that can't be opened and for a page range that
 * selects nothing. Each entry is a function that puts in its details, and paths are cut to the
 * file's name, so users don't see the folder.
 */
import { basename } from 'node:path'

export const texts = {
  locked: (path: string) => ({
    en: `${basename(path)} is locked with a password; save a copy without it and try again.`,
    zh: `${basename(path)} 已加密，请另存一份不带密码的副本后重试。`,
    zh_tw: `${basename(path)} 受密碼保護，請另存一份沒有密碼的副本後再試一次。`,
    ja: `${basename(path)} はパスワードで保護されています。パスワードなしのコピーを保存してから、もう一度お試しください。`,
  }),
  damaged: (path: string) => ({
    en: `${basename(path)} is damaged or no PDF; get a new copy of the file.`,
    zh: `${basename(path)} 已损坏或不是 PDF，请重新获取该文件。`,
    zh_tw: `${basename(path)} 已損毀或不是 PDF，請重新取得該檔案。`,
    ja: `${basename(path)} は破損しているか、PDF ではありません。ファイルを入手し直してください。`,
  }),
  noPages: (count: number) => ({
    en: `The page range names no page of this document; choose pages from 1 to ${count}.`,
    zh: `页码范围不包含本文档的任何页面，请在 1 到 ${count} 之间选择。`,
    zh_tw: `頁碼範圍不包含這份文件的任何頁面，請在 1 到 ${count} 之間選擇。`,
    ja: `ページ範囲に該当するページがありません。1～${count} の範囲で指定してください。`,
  }),
}
