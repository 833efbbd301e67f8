/*
 * Holds the texts, icon and order of content for the kinds of pages that share InsightWikiView, so
 * that these pages differ by data and not by code. The view looks up an entry by the page's kind,
 * passes the two modes to buildInsightItems and uses the primary one to choose a metric as well.
 * The type of the kinds and the set of them are derived from the map's keys, so a new entry
 * extends both.
 */
import {
  BookOpen,
  BookText,
  ChartColumn,
  LibraryBig,
  ListChecks,
  type LucideIcon,
  Network,
  PenLine,
  Target,
  TimerReset,
  TrendingUp,
  TriangleAlert,
} from 'lucide-react'
import type { LearningPageKind } from '../../record'
import type { InsightMode } from '../codes'

/**
 * In the entries below the two modes always differ, so that the columns do not repeat the same
 * records.
 */
export interface InsightPageConfig {
  /**
   * The title, text and icon of the hint that the view passes to PageBody.
   */
  hintTitle: string
  hintText: string
  icon: LucideIcon
  /**
   * Selects the records listed in the first column and the count shown as the second metric.
   */
  primaryMode: InsightMode
  primaryTitle: string
  /**
   * Selects the records listed in the second column; it has no effect on the metrics.
   */
  secondaryMode: InsightMode
  secondaryTitle: string
}

/**
 * The check with satisfies rejects unknown kinds and incomplete entries but keeps the exact keys.
 * An annotation with the same partial record would widen the keys to every LearningPageKind and
 * make each entry possibly undefined.
 */
export const insightConfigMap = {
  key_points_summary: {
    hintTitle: '核心考点页',
    hintText: '这页适合在正式训练前快速过一遍，只保留当前阶段最容易丢分的方法、定义和提醒。',
    icon: BookOpen,
    primaryMode: 'knowledge',
    primaryTitle: '高优先知识点',
    secondaryMode: 'evidence',
    secondaryTitle: '对应证据',
  },
  topic_breakthrough: {
    hintTitle: '专题突破',
    hintText: '一次只补一个弱专题，先看问题集中点，再看挂接训练，避免同时补太多内容。',
    icon: Target,
    primaryMode: 'knowledge',
    primaryTitle: '当前专题焦点',
    secondaryMode: 'practice',
    secondaryTitle: '关联训练',
  },
  score_improvement_plan: {
    hintTitle: '提分安排',
    hintText: '先处理能止损的薄弱点，再看训练节奏和完成情况，优先保证稳定提分。',
    icon: TrendingUp,
    primaryMode: 'practice',
    primaryTitle: '执行训练',
    secondaryMode: 'knowledge',
    secondaryTitle: '提分抓手',
  },
  stage_score_review: {
    hintTitle: '阶段复盘',
    hintText: '先看阶段资料覆盖，再看失分集中在哪些知识点，最后决定下一轮复习重点。',
    icon: ChartColumn,
    primaryMode: 'source',
    primaryTitle: '阶段资料',
    secondaryMode: 'knowledge',
    secondaryTitle: '阶段短板',
  },
  error_type_analysis: {
    hintTitle: '错因聚合',
    hintText: '不要只盯单题，先看错误模式在哪一层反复出现，再决定怎么纠偏。',
    icon: TriangleAlert,
    primaryMode: 'evidence',
    primaryTitle: '错误证据',
    secondaryMode: 'knowledge',
    secondaryTitle: '受影响知识点',
  },
  knowledge_framework: {
    hintTitle: '知识框架',
    hintText: '先补主干和前置关系，再进入分支训练。框架页主要解决不知道先补什么的问题。',
    icon: Network,
    primaryMode: 'knowledge',
    primaryTitle: '知识主干',
    secondaryMode: 'source',
    secondaryTitle: '支撑资料',
  },
  daily_weakness_tracker: {
    hintTitle: '日常追踪',
    hintText: '盯住反复出现的小问题，每次只改 1 到 2 个，防止日常错误不断累积。',
    icon: ListChecks,
    primaryMode: 'evidence',
    primaryTitle: '反复出现的问题',
    secondaryMode: 'practice',
    secondaryTitle: '最近训练反馈',
  },
  reading_focus: {
    hintTitle: '阅读突破',
    hintText: '先看审题、信息提取和误判证据，再回到相关知识点，避免泛化成笼统的“阅读差”。',
    icon: BookText,
    primaryMode: 'evidence',
    primaryTitle: '阅读类证据',
    secondaryMode: 'knowledge',
    secondaryTitle: '相关知识点',
  },
  memory_consolidation: {
    hintTitle: '记忆巩固',
    hintText: '把需要反复记忆的内容压缩成小单元，配合短周期复测，不要只做一次性整理。',
    icon: LibraryBig,
    primaryMode: 'knowledge',
    primaryTitle: '记忆重点',
    secondaryMode: 'evidence',
    secondaryTitle: '薄弱证据',
  },
  expression_improvement: {
    hintTitle: '表达提升',
    hintText: '先看哪些答案是“会但没得分”，再对照表达类证据和训练反馈修正输出方式。',
    icon: PenLine,
    primaryMode: 'evidence',
    primaryTitle: '表达问题',
    secondaryMode: 'practice',
    secondaryTitle: '表达训练',
  },
  timed_mock_review: {
    hintTitle: '限时复测',
    hintText: '这类页面重点不只是正确率，还要看完成节奏、稳定性和复测后的掌握变化。',
    icon: TimerReset,
    primaryMode: 'practice',
    primaryTitle: '复测题目',
    secondaryMode: 'knowledge',
    secondaryTitle: '待验证知识点',
  },
} satisfies Partial<Record<LearningPageKind, InsightPageConfig>>

export type InsightPageKind = keyof typeof insightConfigMap

/**
 * Object.keys is typed as returning plain strings, so the cast restores the kinds. A set allows a
 * page's kind to be tested before the map is indexed with it.
 */
export const insightPageKinds = new Set(Object.keys(insightConfigMap) as InsightPageKind[])
