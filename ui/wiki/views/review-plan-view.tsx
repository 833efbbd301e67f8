/*
 * Turns a page's weak nodes and their practice into a plan by day, and shows it as a calendar, as
 * today's tasks and as a full list. With neither nodes nor practice, it shows only the page's own
 * sections. Progress is never stored here: each figure is counted from the `done` flags of the
 * tasks, so the calendar, the bars and the choice of the current day agree.
 */
import { Progress } from '@mantine/core'
import { sumBy } from 'es-toolkit'
import { BookOpen, Check, Clock, type LucideIcon, Route } from 'lucide-react'
import { FormulaText } from '../../markdown'
import { formatPercentage } from '../pages/page-values'
import {
  buildLearningDiagnosisReviewPlan,
  type ReviewPlanDay,
  type ReviewPlanTask,
} from '../pages/review-plan'
import { Heading, PageBody } from './blocks/layout'
import { SectionList } from './blocks/section-list'
import { countCompleted, getPagePractice, getWeakPageNodes } from './page-data'
import css from './review-plan.module.css'
import { Words } from './rows'
import type { WikiPageViewProps } from './view-props'

const PRINCIPLE = '执行原则'

/**
 * Each text is also its React key, so no two may be equal.
 */
const criteria = [
  '先补前置知识，再做训练；不要直接跳到综合题。',
  '同一知识点连续两次评审不过，重新回到第一天复盘。',
  '周末保留一次混合复测，用来判断是否真的掌握。',
]

/**
 * Shows the week's plan, which follows the graded practice, or the text of a plan that was written from the sources
 * alone.
 */
export function ReviewPlanView({ page, intro, sections, knowledgeNodes, practiceItems }: WikiPageViewProps) {
  // Must come before the practice, which is looked up through these nodes when the page lists none
  // itself.
  const nodes = getWeakPageNodes(page, knowledgeNodes)
  // Without practice, the figure for completed training counts against the nodes instead, such as
  // 0/3 for three nodes. The check below rules out that both are empty, so the total is not 0
  // there.
  const practice = getPagePractice(page, nodes, practiceItems)
  if (!nodes.length && !practice.length) {
    return (
      <PageBody
        intro={intro}
        hint={{
          icon: Route,
          title: PRINCIPLE,
          text: '这页按资料直接生成复习路线，不依赖先做学习诊断。先按阶段推进，再视情况补充训练。',
        }}
      >
        <SectionList sections={sections} />
      </PageBody>
    )
  }

  const days = buildLearningDiagnosisReviewPlan(nodes, practice)
  const tasks = days.flatMap((day) => day.tasks)
  const doneCount = countDone(tasks)
  // The first day with an open task is current: with 2/2, 1/3 and 0/2 done, it is the second day.
  // A day without tasks is passed over, since 0 < 0 is false. When all is done, the first day is
  // current again. The cast relies on a plan that has at least one day.
  const current = days.find((day) => countDone(day.tasks) < day.tasks.length) ?? (days[0] as ReviewPlanDay)
  return (
    <PageBody
      intro={intro}
      hint={{
        icon: Route,
        title: PRINCIPLE,
        text: '复习路线现在按天分发任务。每天只做当天主题，做完再进入下一天，避免同时补太多内容。',
      }}
      metrics={[
        { label: '优先知识点', value: nodes.length, tone: 'warning' },
        {
          label: '已完成训练',
          value: `${countCompleted(practice)}/${practice.length || nodes.length}`,
          tone: 'success',
        },
        { label: '周任务进度', value: `${doneCount}/${tasks.length}`, tone: 'default' },
      ]}
    >
      <section>
        <Heading note="7 天计划">本周学习日历</Heading>
        <p>日历只显示未来 7 天的执行顺序，先完成高亮日，再推进后面的任务。</p>
        <LabelledProgress label="整周完成度" doneCount={doneCount} count={tasks.length} isPercentage />
        <ol className={css.calendar}>
          {days.map((day, index) => (
            <CalendarDay key={day.day} day={day} date={dateOf(index)} isCurrent={day === current} />
          ))}
        </ol>
      </section>
      <section className={css.today}>
        <Heading>今日优先</Heading>
        <DayText day={current} />
        <Tasks tasks={current.tasks} openIcon={BookOpen} />
      </section>
      <div>
        {days.map((day) => (
          <section key={day.day} className={css.day}>
            <small>Day {day.day}</small>
            <div>
              <DayText day={day} />
              <LabelledProgress label="当日进度" doneCount={countDone(day.tasks)} count={day.tasks.length} />
              <Tasks tasks={day.tasks} openIcon={Clock} />
            </div>
          </section>
        ))}
      </div>
      <section>
        <Heading>本周判断标准</Heading>
        <ul className={css.criteria}>
          {criteria.map((text) => (
            <li key={text}>{text}</li>
          ))}
        </ul>
      </section>
      <SectionList sections={sections} />
    </PageBody>
  )
}

/**
 * `Number` turns true into 1 and false into 0, so the sum is the number of finished tasks.
 */
const countDone = (tasks: readonly ReviewPlanTask[]) => sumBy(tasks, ({ done }) => Number(done))

/** Returns the date of a plan's day. The first day in the list is today, whatever its number. */
function dateOf(index: number): Date {
  // Works on local calendar days. `setDate` carries over the end of a month, so index 3 on 30
  // January gives 2 February, and a change to or from summer time doesn't shift the date as adding
  // 24 hours could.
  const date = new Date()
  date.setHours(0, 0, 0, 0)
  date.setDate(date.getDate() + index)
  return date
}

interface CalendarDayProps {
  day: ReviewPlanDay
  date: Date
  /**
   * Found by comparing objects, which works because the current day is taken from the same list
   * that the calendar shows.
   */
  isCurrent: boolean
}

/**
 * A day without tasks shows as complete, because its counts are both 0.
 */
function CalendarDay({ day: { label, theme, tasks }, date, isCurrent }: CalendarDayProps) {
  const doneCount = countDone(tasks)
  return (
    <li aria-current={isCurrent ? 'date' : undefined}>
      <small>
        <span>{date.toLocaleDateString('zh-CN', { weekday: 'short' })}</span>
        <span>{date.toLocaleDateString('zh-CN', { month: 'numeric', day: 'numeric' })}</span>
      </small>
      <b>
        {label}
        <small>{doneCount === tasks.length ? '完成' : `${doneCount}/${tasks.length}`}</small>
      </b>
      <p title={theme}>
        <FormulaText text={theme} />
      </p>
    </li>
  )
}

const DayText = ({ day: { label, theme, focus } }: { day: ReviewPlanDay }) => (
  <header className={css.dayText}>
    <Words words={[label]} />
    <h3>
      <FormulaText text={theme} />
    </h3>
    <p>
      <FormulaText text={focus} />
    </p>
  </header>
)

/**
 * `openIcon` marks tasks that are not done. It is renamed with a capital letter because JSX would
 * take a lower-case name for an HTML element.
 */
const Tasks = ({ tasks, openIcon: OpenIcon }: { tasks: readonly ReviewPlanTask[]; openIcon: LucideIcon }) => (
  <ul className={css.tasks}>
    {tasks.map(({ taskId, title, detail, done }) => (
      <li key={taskId}>
        {done ? <Check size={16} aria-label="完成" /> : <OpenIcon size={16} />}
        <span>
          <b>{title}</b>
          <FormulaText text={detail} />
        </span>
      </li>
    ))}
  </ul>
)

interface LabelledProgressProps {
  label: string
  doneCount: number
  count: number
  /**
   * Changes only the text after the bar: 3 of 12 shows as a percentage when set, otherwise as
   * 3/12.
   */
  isPercentage?: boolean
}

function LabelledProgress({ label, doneCount, count, isPercentage }: LabelledProgressProps) {
  // Avoids 0/0, which would give NaN, when there are no tasks. The share runs from 0 to 1, so 3 of
  // 12 is 0.25; the bar needs it times 100, while `formatPercentage` takes it as it is.
  const share = count ? doneCount / count : 0
  return (
    <div className={css.progress}>
      <small>{label}</small>
      <Progress value={share * 100} aria-label={label} />
      <small>{isPercentage ? formatPercentage(share) : `${doneCount}/${count}`}</small>
    </div>
  )
}
